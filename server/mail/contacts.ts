import type { EmailContactGroup } from '../../src/api/records/mail'
import type { OrganizationNode } from '../../src/api/records/people'
import type { SessionUser } from '../../src/api/records/session'
import { Records } from '../storage/records'
import type { Services } from '../services'
import type { Accounts } from './accounts'

const mostRecent = 20

/** Whom people write to. */
export class Contacts {
  /** The last first. */
  private readonly lately

  constructor(
    private readonly services: Services,
    private readonly accounts: Accounts,
  ) {
    this.lately = new Records<{ addresses: string[] }>(services.db, 'mail-contacts')
  }

  addRecent({ userId: ownerId, companyId }: SessionUser, addresses: string[]) {
    const known = this.lately.find({ ownerId })
    const isNew = (address: string) => !addresses.some(other => other.toLowerCase() === address.toLowerCase())
    const all = [...addresses, ...(known?.addresses.filter(isNew) ?? [])].slice(0, mostRecent)
    if (known) this.lately.change(known.id, { addresses: all })
    else this.lately.insert({ addresses: all }, { companyId, ownerId })
  }

  recent = ({ userId }: SessionUser) =>
    (this.lately.find({ ownerId: userId })?.addresses ?? []).map(emailAddress => ({ emailAddress }))

  /** Rises when the contacts of companies are others. */
  get changes() {
    return `${this.services.people.changes} ${this.accounts.records.changes}`
  }

  /** The people of an organisation tree, with the first address at which each takes part in the mail. */
  companyGroups([company]: OrganizationNode[]): EmailContactGroup[] {
    const accounts = this.accounts.records.list({ companyId: company.id, where: { status: 1 } })
    // The oldest comes last and stays.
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
