import type { OrganizationNode } from '@/api/records/people'

/** A colleague or a friend, with the fields that are known. */
export type Contact = Partial<OrganizationNode>

/** Everyone whose name, also in Latin letters, or phone number contains the text as it was typed. */
export const findUsers = <User extends Contact>(users: readonly User[], text: string) =>
  users.filter(({ name, pinyin, phonenumber }) =>
    [name, pinyin, phonenumber].some(field => field?.includes(text)),
  )
