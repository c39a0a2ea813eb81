import { forgetAll } from './pageMemory'

/** What stays on the phone between starts: values of any JSON type, each under its own key. */
export function localSave(key: string, value: unknown) {
  try {
    localStorage.setItem(key, JSON.stringify(value))
  } catch (error) {
    console.error(`${key}存储失败`, error)
  }
}

export function localGet<T>(key: string) {
  try {
    const text = localStorage.getItem(key)
    return text === null ? null : (JSON.parse(text) as T)
  } catch (error) {
    console.error(`${key}获取失败`, error)
  }
}

export const localRemove = (key: string) => localStorage.removeItem(key)

/** Calls back when another window of the app has changed a value, or (`null`) emptied the storage. */
export const onStorageChange = (handler: (key: string | null) => void) =>
  window.addEventListener('storage', ({ key }) => handler(key))

/** Empties the storage, but for the answers given to permission questions. */
export function localClear() {
  const permission = localGet('permission') ?? {}
  localStorage.clear()
  forgetAll()
  localSave('permission', permission)
}
