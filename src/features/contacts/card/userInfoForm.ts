import type { UserInfo } from '@/api/records/people'

/** What a card shows: the chat profile beside the company's directory. */
export interface UserInfoForm extends UserInfo {
  avatar: string
  nick: string
  /** The user's own name for a friend. */
  remark: string
}

/** Numbers of another length are landlines, extensions or hidden: they are shown, not called. */
export const isMobile = (number: string) => number.length === 11
