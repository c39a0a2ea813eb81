import type { FoundUser } from '@/api/records/people'
import { isKnownAs, type Candidate, type KnownUser } from '@/app/candidates'
import type { Group } from '@/chat/client/types'

/** Who was found by a phone number, then everyone that the phone knows; each person once. */
export function knownUsers(found: readonly FoundUser[], number: string, candidates: readonly Candidate[]) {
  const users = new Map<string, KnownUser>(
    found.map(({ userCode: code, userName: name, avatar }) => [
      code,
      { code, name, avatar, phoneNumber: number },
    ]),
  )
  for (const { code, name, remark, avatar, phonenumber } of candidates)
    users.set(code, { code, name, remark, avatar, phoneNumber: phonenumber, ...users.get(code) })
  return [...users.values()]
}

export function matchingUsers(users: readonly KnownUser[], keyword: string) {
  const matches = isKnownAs(keyword)
  return keyword ? users.filter(user => matches(user) || user.phoneNumber?.includes(keyword)) : []
}

export const matchingGroups = (groups: readonly Group[], keyword: string) =>
  keyword ? groups.filter(({ name, groupID }) => (name || groupID).includes(keyword)) : []
