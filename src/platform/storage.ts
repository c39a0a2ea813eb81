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

/** What belongs to one user has a key that begins with this and the user's code. */
export const ownPrefix = 'own '

/** Empties the storage, but for the answers given to permission questions and what belongs to single users. */
export function localClear() {
  const permission = localGet('permission') ?? {}
  const own = Object.entries(localStorage).filter(([key]) => key.startsWith(ownPrefix))
  localStorage.clear()
  forgetAll()
  localSave('permission', permission)
  for (const [key, text] of own) localStorage.setItem(key, text)
}

/** Whether anything that belongs to a user mentions this. */
export const isOwned = (text: string) =>
  Object.entries(localStorage).some(([key, value]) => key.startsWith(ownPrefix) && value.includes(text))

/** The list of files that a user keeps on this device. */
export const keptFilesKey = 'downloadFiles'

/** Removes what belongs to a user who signs out. No kept files stay then, not even those of their other companies. */
export function clearOwn(userCode: string) {
  for (const key of Object.keys(localStorage))
    if (key.startsWith(`${ownPrefix}${userCode} `) || key.endsWith(` ${keptFilesKey}`))
      localStorage.removeItem(key)
}
