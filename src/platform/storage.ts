import { clearAllPageValues } from './pageStorage'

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
const removeKeys = (isRemoved: (key: string) => boolean) =>
  Object.keys(localStorage).filter(isRemoved).forEach(localRemove)

/** Calls `handler` when another window of the app has changed a value or (`null`) cleared the storage. */
export const onStorageChange = (handler: (key: string | null) => void) =>
  window.addEventListener('storage', ({ key }) => handler(key))

/** Keys of data that belongs to one user begin with this and the user code. */
export const userPrefix = 'own '

/**
 * Clears the storage, except for the answers to permission questions, keys with `userPrefix`, and `keptKey`.
 * Removes each key by itself: after `clear`, other windows would see the storage without the kept value.
 */
export function localClear(keptKey?: string) {
  removeKeys(key => !key.startsWith(userPrefix) && key !== 'permission' && key !== keptKey)
  clearAllPageValues()
  localSave('permission', localGet('permission') ?? {})
}

/** Whether the data of any user contains this text. */
export const isInUserData = (text: string) =>
  Object.entries(localStorage).some(([key, value]) => key.startsWith(userPrefix) && value.includes(text))

/** Key for a user's list of saved files. */
export const savedFilesKey = 'downloadFiles'

/**
 * Deletes the data of a user who signs out, and the lists of saved files of all users, since one person may have
 * several accounts on this device.
 */
export function clearUserData(userCode: string) {
  removeKeys(key => key.startsWith(`${userPrefix}${userCode} `) || key.endsWith(` ${savedFilesKey}`))
}
