import type { UserInfo } from '@/api/records/people'
import type { ChatContact } from '@/app/people/chatContacts'
import { codeToId, nodeOfCode, pathToId, type Organization } from '@/app/people/organization'

/** What a card shows: the chat profile beside the company's directory. */
export interface UserInfoForm extends UserInfo {
  avatar: string
  nick: string
  /** The user's own name for a friend. */
  remark: string
}

/** What the phone knows of a colleague or a friend already: it shows before any answer, and without a line. */
export function knownInfo(code: string, tree: Organization, users: readonly ChatContact[]): UserInfoForm {
  const known: Partial<ChatContact> = nodeOfCode(tree, code) ?? users.find(user => user.code === code) ?? {}
  const units = pathToId(tree, codeToId(tree, code)).slice(0, -1)
  return {
    avatar: known.avatar ?? '',
    nick: known.name ?? '',
    companyName: units[0]?.name ?? '',
    deptName: units.at(-1)?.name ?? '',
    postName: known.postName ?? '',
    phoneNumber: known.phonenumber ?? '',
    remark: '',
  }
}

/** Only numbers of 11 digits can be called: others are extensions, or hidden in part. */
export const isMobile = (number: string) => number.length === 11
