/** What stays on the phone between starts. Values of any JSON type, each under its own key. */
export const setStorage = (key: string, value: unknown) => localStorage.setItem(key, JSON.stringify(value))

export function getStorage<T>(key: string): T | null {
  const text = localStorage.getItem(key)
  return text ? (JSON.parse(text) as T) : null
}

export const removeStorage = (key: string) => localStorage.removeItem(key)

export function localSave(key: string, value: unknown) {
  try {
    setStorage(key, value)
  } catch (error) {
    console.error(`${key}存储失败`, error)
  }
}

export function localGet<T>(key: string) {
  try {
    return getStorage<T>(key)
  } catch (error) {
    console.error(`${key}获取失败`, error)
  }
}

/** Calls back when another window of the app has changed a value, or (`null`) emptied the storage. */
export const onStorageChange = (handler: (key: string | null) => void) =>
  window.addEventListener('storage', ({ key }) => handler(key))

/** Empties the storage, but for the answers given to permission questions. */
export function localClear() {
  try {
    const permission = getStorage<Record<string, number>>('permission') ?? {}
    localStorage.clear()
    setStorage('permission', permission)
  } catch (error) {
    console.error(error)
  }
}
