import type { UserInfo } from '@/api/records/people'
import { nodeOfCode, pathToId, type Organization } from '@/app/organization'

/** What a card shows: the chat profile beside the company's directory. */
export interface UserInfoForm extends UserInfo {
  avatar: string
  nick: string
  /** The user's own name for a friend. */
  remark: string
}

/** What the phone knows of a colleague already: it shows before any answer, and without a line. */
export function knownInfo(tree: Organization, code: string): UserInfoForm {
  const { id = '', name = '', avatar = '', postName = '', phonenumber = '' } = nodeOfCode(tree, code) ?? {}
  const units = pathToId(tree, id).slice(0, -1)
  return {
    avatar,
    nick: name,
    companyName: units[0]?.name ?? '',
    deptName: units.at(-1)?.name ?? '',
    postName,
    phoneNumber: phonenumber,
    remark: '',
  }
}

/** Numbers of another length are landlines, extensions or hidden: they are shown, not called. */
export const isMobile = (number: string) => number.length === 11
