import { sessionRecord } from '@/api/currentSession'
import { localGet, localRemove, localSave, userPrefix } from '@/platform/storage'

const keyOf = (key: string) => `${userPrefix}${sessionRecord.value?.user.userCode} ${key}`

/**
 * What the phone keeps for the signed-in user alone. It outlives a session that has run out and the change of the
 * company, until that user signs out.
 */
export function saveForUser(key: string, value?: object) {
  if (!sessionRecord.value) return
  // A list without entries leaves no trace of its user.
  if (value && Object.values(value).some(part => Object.keys(part).length)) localSave(keyOf(key), value)
  else localRemove(keyOf(key))
}

/** Earlier versions kept it under the bare key. It moves: files that no user's list names are removed. */
export function getForUser<T>(key: string) {
  if (!sessionRecord.value) return null
  const former = localGet<T>(key)
  localRemove(key)
  if (former && !localGet(keyOf(key))) localSave(keyOf(key), former)
  return localGet<T>(keyOf(key))
}
