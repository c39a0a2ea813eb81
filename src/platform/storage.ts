import { clearAllPageValues } from './pageStorage'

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

/** What belongs to one user has a key that begins with this and the user's code. */
export const userPrefix = 'own '

/** Empties the storage, but for the answers given to permission questions and what belongs to single users. */
export function localClear() {
  const permission = localGet('permission') ?? {}
  const own = Object.entries(localStorage).filter(([key]) => key.startsWith(userPrefix))
  localStorage.clear()
  clearAllPageValues()
  localSave('permission', permission)
  for (const [key, text] of own) localStorage.setItem(key, text)
}

/** Whether anything that belongs to a user mentions this. */
export const isInUserData = (text: string) =>
  Object.entries(localStorage).some(([key, value]) => key.startsWith(userPrefix) && value.includes(text))

/** The list of files that a user keeps on this device. */
export const savedFilesKey = 'downloadFiles'

/** Removes what belongs to a user who signs out. No kept files stay then, not even those of their other companies. */
export function clearUserData(userCode: string) {
  for (const key of Object.keys(localStorage))
    if (key.startsWith(`${userPrefix}${userCode} `) || key.endsWith(` ${savedFilesKey}`))
      localStorage.removeItem(key)
}
