import { peopleOf, type Organization } from '@/app/organization'
import type { Friend } from '@/chat/client/types'

/** Someone who can be written to. */
export interface Candidate {
  /** The chat account. */
  code: string
  name: string
  avatar?: string
  phonenumber?: string
}

/** The colleagues in the order of the company, then the friends who are none; everyone once. */
export function candidatesOf(tree: Organization, friends: readonly Friend[]): Candidate[] {
  const colleagues = peopleOf(tree)
  const codes = new Set(colleagues.map(({ code }) => code))
  return [
    ...colleagues,
    ...friends
      .filter(({ userID }) => !codes.has(userID))
      .map(({ userID, profile: { nick, avatar } }) => ({ code: userID, name: nick || userID, avatar })),
  ]
}
