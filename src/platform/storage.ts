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

/** Calls `handler` when another window of the app has changed a value or (`null`) cleared the storage. */
export const onStorageChange = (handler: (key: string | null) => void) =>
  window.addEventListener('storage', ({ key }) => handler(key))

/** Keys of data that belongs to one user begin with this and the user code. */
export const userPrefix = 'own '

/** Clears the storage, except for the answers to permission questions and keys with `userPrefix`. */
export function localClear() {
  const permission = localGet('permission') ?? {}
  const userEntries = Object.entries(localStorage).filter(([key]) => key.startsWith(userPrefix))
  localStorage.clear()
  clearAllPageValues()
  localSave('permission', permission)
  for (const [key, text] of userEntries) localStorage.setItem(key, text)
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
  for (const key of Object.keys(localStorage))
    if (key.startsWith(`${userPrefix}${userCode} `) || key.endsWith(` ${savedFilesKey}`))
      localStorage.removeItem(key)
}
