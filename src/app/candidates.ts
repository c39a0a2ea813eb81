import type { Friend } from '@/chat/client/types'
import { peopleOf, type Organization } from './organization'

/** Someone who can be written to. */
export interface Candidate {
  /** The chat account. */
  code: string
  name: string
  avatar?: string
  phonenumber?: string
  postName?: string
  pinyin?: string
}

/** Someone whom a search over everybody found. */
export interface KnownUser {
  code: string
  name: string
  avatar?: string
  phoneNumber?: string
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
