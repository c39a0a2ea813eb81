/** What the app would store, until its page goes. */
class PassingStorage {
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

// A browser that blocks all cookies refuses to show its storage, and some web views have none.
for (const name of ['localStorage', 'sessionStorage'] as const)
  try {
    window[name].getItem('')
  } catch {
    Object.defineProperty(window, name, { value: new PassingStorage() })
  }
