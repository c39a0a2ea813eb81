import type { OrganizationNode } from '@/api/records/people'
import type { ChatContact } from '@/app/people/chatContacts'

/** A colleague or a friend, with the fields that are known. */
export type Contact = Partial<OrganizationNode & ChatContact>

/** Everyone whose name, also in Latin letters or as the user calls them, or phone number contains the text as typed. */
export const findUsers = <User extends Contact>(users: readonly User[], text: string) =>
  users.filter(({ name, remark, pinyin, phonenumber }) =>
    [name, remark, pinyin, phonenumber].some(field => field?.includes(text)),
  )
