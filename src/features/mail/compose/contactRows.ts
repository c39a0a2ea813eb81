import type { EmailContacts } from '@/api/records/mail'

/** A row of the contacts page. All rows have the same height, so that thousands of them stay fast. */
export interface ContactRow {
  key: string
  name: string
  /** Only for people. Empty if they have no mail account. */
  email?: string
  /** Only for headings that open and close their section. */
  isOpen?: boolean
}

const recent = '最近联系人'
const company = '公司好友'
export const initiallyOpen = [recent, company]

const recentRows = ({ common }: EmailContacts): ContactRow[] =>
  common.map(({ emailAddress }) => ({ key: `recent ${emailAddress}`, name: '', email: emailAddress }))

const peopleRows = (group: EmailContacts['company'][number]): ContactRow[] =>
  (group.childList ?? []).map(({ id, name, params }) => ({
    key: `${group.id} ${id}`,
    name,
    email: params?.email ?? '',
  }))

export function contactRows(contacts: EmailContacts, open: ReadonlySet<string>): ContactRow[] {
  const panel = (key: string, name: string, content: () => ContactRow[]): ContactRow[] => [
    { key, name, isOpen: open.has(key) },
    ...(open.has(key) ? content() : []),
  ]
  return [
    ...panel(recent, recent, () => recentRows(contacts)),
    ...panel(company, company, () =>
      contacts.company.flatMap(group => [
        { key: group.id, name: group.name },
        ...(group.childList ?? []).flatMap(part =>
          panel(`part ${part.id}`, part.name, () => peopleRows(part)),
        ),
      ]),
    ),
  ]
}

export const searchContacts = (contacts: EmailContacts, keyword: string) =>
  [
    ...recentRows(contacts),
    ...contacts.company.flatMap(({ childList = [] }) => childList.flatMap(peopleRows)),
  ].filter(({ email, name }) => `${email}${name}`.toLowerCase().includes(keyword.toLowerCase()))
