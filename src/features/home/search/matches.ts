import type { FoundUser } from '@/api/records/people'
import type { Candidate, KnownUser } from '@/app/candidates'
import type { Group } from '@/chat/client/types'

/** Who was found by a phone number, then everyone that the phone knows; each person once. */
export function knownUsers(found: readonly FoundUser[], number: string, candidates: readonly Candidate[]) {
  const users: KnownUser[] = [
    ...found.map(({ userCode, userName, avatar }) => ({
      code: userCode,
      name: userName,
      avatar,
      phoneNumber: number,
    })),
    ...candidates.map(({ code, name, avatar, phonenumber }) => ({
      code,
      name,
      avatar,
      phoneNumber: phonenumber,
    })),
  ]
  const codes = new Set<string>()
  return users.filter(({ code }) => !codes.has(code) && codes.add(code))
}

export const matchingUsers = (users: readonly KnownUser[], keyword: string) =>
  keyword
    ? users.filter(({ name, phoneNumber }) => name.includes(keyword) || phoneNumber?.includes(keyword))
    : []

export const matchingGroups = (groups: readonly Group[], keyword: string) =>
  keyword ? groups.filter(({ name, groupID }) => (name || groupID).includes(keyword)) : []
