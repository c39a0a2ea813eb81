/** Replacement for browser storage. Lost when the page is closed or reloaded. */
class MemoryStorage {
  [key: string]: unknown
  getItem(key: string) {
    return Object.keys(this).includes(key) ? this[key] : null
  }
  setItem(key: string, text: string) {
    this[key] = text
  }
  removeItem(key: string) {
    delete this[key]
  }
  clear() {
    for (const key of Object.keys(this)) delete this[key]
  }
}

// Browsers that block all cookies throw an error here, and some web views have no storage.
for (const name of ['localStorage', 'sessionStorage'] as const)
  try {
    window[name].getItem('')
  } catch {
    Object.defineProperty(window, name, { value: new MemoryStorage() })
  }
