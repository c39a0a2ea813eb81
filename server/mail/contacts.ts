import type { EmailContactGroup } from '../../src/api/records/mail'
import type { OrganizationNode } from '../../src/api/records/people'
import type { SessionUser } from '../../src/api/records/session'
import { Records } from '../storage/records'
import type { Services } from '../services'
import type { Accounts } from './accounts'

const maxRecent = 20

/** Suggested recipients. */
export class Contacts {
  /** Newest first. */
  private readonly recentAddresses

  constructor(
    private readonly services: Services,
    private readonly accounts: Accounts,
  ) {
    this.recentAddresses = new Records<{ addresses: string[] }>(services.db, 'mail-contacts')
  }

  addRecent({ userId: ownerId, companyId }: SessionUser, addresses: string[]) {
    const stored = this.recentAddresses.find({ ownerId })
    const isOther = (address: string) =>
      !addresses.some(other => other.toLowerCase() === address.toLowerCase())
    const newestFirst = [...addresses, ...(stored?.addresses.filter(isOther) ?? [])].slice(0, maxRecent)
    if (stored) this.recentAddresses.change(stored.id, { addresses: newestFirst })
    else this.recentAddresses.insert({ addresses: newestFirst }, { companyId, ownerId })
  }

  recent = ({ userId }: SessionUser) =>
    (this.recentAddresses.find({ ownerId: userId })?.addresses ?? []).map(emailAddress => ({ emailAddress }))

  /** A cache key that differs after each change to a company's contacts. */
  get changes() {
    return `${this.services.people.changes} ${this.accounts.records.changes}`
  }

  /** Returns the people of an organization tree with the address of their oldest enabled account. */
  companyGroups([company]: OrganizationNode[]): EmailContactGroup[] {
    const accounts = this.accounts.records.list({ companyId: company.id, where: { status: 1 } })
    // Each person's oldest account comes last, and replaces the others.
    const emailOf = new Map(accounts.map(({ createId, emailAddress }) => [createId, emailAddress]))
    const groups: EmailContactGroup[] = []
    function add({ id, name, sysDeptInfo = [] }: OrganizationNode) {
      const people = sysDeptInfo.filter(({ type }) => type === 3)
      const childList = people.map(({ id, name }) => ({
        id,
        name,
        params: { email: emailOf.get(id) ?? '' },
      }))
      if (childList.length) groups.push({ id, name, childList })
      for (const node of sysDeptInfo) if (node.type !== 3) add(node)
    }
    add(company)
    return [{ id: company.id, name: company.name, childList: groups }]
  }
}
