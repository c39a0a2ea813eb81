import type { OrganizationNode } from '@/api/records/people'
import type { ChatContact } from '@/app/people/chatContacts'

/** A colleague or friend, with the available fields. */
export type Contact = Partial<OrganizationNode & ChatContact>

export const findUsers = <User extends Contact>(users: readonly User[], text: string) =>
  users.filter(({ name, remark, pinyin, phonenumber }) =>
    [name, remark, pinyin, phonenumber].some(field => field?.includes(text)),
  )
