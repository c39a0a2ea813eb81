import type { FoundUser } from '@/api/records/people'
import { matchesNameOrRemark, type ChatContact, type FoundPerson } from '@/app/people/chatContacts'
import type { Group } from '@/chat/client/types'

/** People found by a phone number, then all colleagues and friends. Each person is listed once. */
export function mergeUsers(
  foundByPhone: readonly FoundUser[],
  number: string,
  candidates: readonly ChatContact[],
) {
  const users = new Map<string, FoundPerson>(
    foundByPhone.map(({ userCode: code, userName: name, avatar }) => [
      code,
      { code, name, avatar, phoneNumber: number },
    ]),
  )
  for (const { code, name, remark, avatar, phonenumber } of candidates)
    users.set(code, { code, name, remark, avatar, phoneNumber: phonenumber, ...users.get(code) })
  return [...users.values()]
}

export function matchingUsers(users: readonly FoundPerson[], keyword: string) {
  const matches = matchesNameOrRemark(keyword)
  return keyword ? users.filter(user => matches(user) || user.phoneNumber?.includes(keyword)) : []
}

export const matchingGroups = (groups: readonly Group[], keyword: string) =>
  keyword ? groups.filter(({ name, groupID }) => (name || groupID).includes(keyword)) : []
