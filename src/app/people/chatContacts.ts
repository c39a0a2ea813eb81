import type { Friend } from '@/api/records/conversations'
import { peopleOf, type Organization } from './organization'

/** Someone who can be written to. */
export interface ChatContact {
  /** The chat account. */
  code: string
  name: string
  /** The user's own name for a friend. */
  remark?: string
  avatar?: string
  phonenumber?: string
  postName?: string
  pinyin?: string
}

/** Someone whom a search over everybody found. */
export interface FoundPerson {
  code: string
  name: string
  remark?: string
  avatar?: string
  phoneNumber?: string
}

/** The colleagues in the order of the company, then the friends who are none; everyone once. */
export function chatContactsOf(tree: Organization, friends: readonly Friend[]): ChatContact[] {
  const others = new Map(friends.map(friend => [friend.userID, friend]))
  const colleagues = peopleOf(tree).map(person => {
    const remark = others.get(person.code)?.remark
    others.delete(person.code)
    return remark ? { ...person, remark } : person
  })
  return [
    ...colleagues,
    ...[...others.values()].map(({ userID, remark, profile: { nick, avatar } }) => ({
      code: userID,
      name: nick || userID,
      remark,
      avatar,
    })),
  ]
}

/** Tells whether one of someone's names, or what the user calls them, contains the text as it was typed. */
export const matchesNameOrRemark =
  (text: string) =>
  ({ name, ownName, remark }: Pick<ChatContact, 'name' | 'remark'> & { ownName?: string }) =>
    [name, ownName, remark].some(known => known?.includes(text))
