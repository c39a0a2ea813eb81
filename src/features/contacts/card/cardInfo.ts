import type { UserInfo } from '@/api/records/people'
import type { ChatContact } from '@/app/people/chatContacts'
import { codeToId, nodeOfCode, pathToId, type Organization } from '@/app/people/organization'

/** Content of a person's card, from the chat profile and the company's directory. */
export interface CardInfo extends UserInfo {
  avatar: string
  nick: string
  /** The user's own name for a friend. */
  remark: string
}

/** Data about a colleague or friend that is stored on the phone. Shown until the server answers, and offline. */
export function localCardInfo(code: string, tree: Organization, users: readonly ChatContact[]): CardInfo {
  const user = users.find(user => user.code === code)
  const contact: Partial<ChatContact> = nodeOfCode(tree, code) ?? user ?? {}
  const units = pathToId(tree, codeToId(tree, code)).slice(0, -1)
  return {
    avatar: contact.avatar ?? '',
    nick: contact.name ?? '',
    companyName: units[0]?.name ?? '',
    deptName: units.at(-1)?.name ?? '',
    postName: contact.postName ?? '',
    phoneNumber: contact.phonenumber ?? '',
    remark: user?.remark ?? '',
  }
}

export const isMobile = (number: string) => number.length === 11
