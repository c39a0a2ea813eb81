import type { Friend } from '@/api/records/conversations'
import { peopleOf, type Organization } from './organization'

export interface ChatContact {
  /** The person's chat account. */
  code: string
  name: string
  /** The name that the user gave this friend. */
  remark?: string
  avatar?: string
  phonenumber?: string
  postName?: string
  pinyin?: string
}

export interface FoundPerson {
  code: string
  name: string
  remark?: string
  avatar?: string
  phoneNumber?: string
}

/** Colleagues in the order of the organisation, then other friends. Each person is listed once. */
export function chatContactsOf(tree: Organization, friends: readonly Friend[]): ChatContact[] {
  const friendsByCode = new Map(friends.map(friend => [friend.userID, friend]))
  const colleagues = peopleOf(tree).map(person => {
    const remark = friendsByCode.get(person.code)?.remark
    friendsByCode.delete(person.code)
    return remark ? { ...person, remark } : person
  })
  return [
    ...colleagues,
    ...[...friendsByCode.values()].map(({ userID, remark, profile: { nick, avatar } }) => ({
      code: userID,
      name: nick || userID,
      remark,
      avatar,
    })),
  ]
}

/** Whether one of a person's names, or the user's remark, contains the text. Case matters. */
export const matchesNameOrRemark =
  (text: string) =>
  ({ name, ownName, remark }: Pick<ChatContact, 'name' | 'remark'> & { ownName?: string }) =>
    [name, ownName, remark].some(value => value?.includes(text))
