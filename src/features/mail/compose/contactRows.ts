import type { EmailContacts } from '@/api/records/mail'

/** A line of the contacts page. All have one height, so that thousands are no trouble. */
export interface ContactRow {
  key: string
  name: string
  /** Of someone to write to; empty without a bound address. */
  email?: string
  /** Of a panel, which a tap opens and closes. */
  isOpen?: boolean
}

const recent = '最近联系人'
const company = '公司好友'
/** The panels that are open at first. */
export const openAtFirst = [recent, company]

const addressRows = ({ common }: EmailContacts): ContactRow[] =>
  common.map(({ emailAddress }) => ({ key: `recent ${emailAddress}`, name: '', email: emailAddress }))

const peopleOf = (group: EmailContacts['company'][number]): ContactRow[] =>
  (group.childList ?? []).map(({ id, name, params }) => ({
    key: `${group.id} ${id}`,
    name,
    email: params?.email ?? '',
  }))

/** What shows with these panels open. */
export function contactRows(contacts: EmailContacts, open: ReadonlySet<string>): ContactRow[] {
  const panel = (key: string, name: string, content: () => ContactRow[]): ContactRow[] => [
    { key, name, isOpen: open.has(key) },
    ...(open.has(key) ? content() : []),
  ]
  return [
    ...panel(recent, recent, () => addressRows(contacts)),
    ...panel(company, company, () =>
      contacts.company.flatMap(group => [
        { key: group.id, name: group.name },
        ...(group.childList ?? []).flatMap(part => panel(`part ${part.id}`, part.name, () => peopleOf(part))),
      ]),
    ),
  ]
}

/** Those with the text in their address or name. */
export const foundContacts = (contacts: EmailContacts, keyword: string) =>
  [
    ...addressRows(contacts),
    ...contacts.company.flatMap(({ childList = [] }) => childList.flatMap(peopleOf)),
  ].filter(({ email, name }) => `${email}${name}`.toLowerCase().includes(keyword.toLowerCase()))
