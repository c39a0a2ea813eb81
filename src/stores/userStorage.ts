import { sessionRecord } from '@/api/currentSession'
import { localGet, localRemove, localSave, userPrefix } from '@/platform/storage'

const keyOf = (key: string) => `${userPrefix}${sessionRecord.value?.user.userCode} ${key}`

/**
 * Stores a value on this phone until the signed-in user signs out. It stays when the session expires or the user
 * switches to another company.
 */
export function saveForUser(key: string, value?: object) {
  if (!sessionRecord.value) return
  // Empty values are removed, so that no key with the user's code is left.
  if (value && Object.values(value).some(field => Object.keys(field).length)) localSave(keyOf(key), value)
  else localRemove(keyOf(key))
}

/**
 * Returns a value of the signed-in user. Takes over values that earlier versions of the app stored without the user's
 * code, or the files that they name would be deleted.
 */
export function getForUser<T>(key: string) {
  if (!sessionRecord.value) return null
  const legacyValue = localGet<T>(key)
  localRemove(key)
  if (legacyValue && !localGet(keyOf(key))) localSave(keyOf(key), legacyValue)
  return localGet<T>(keyOf(key))
}
