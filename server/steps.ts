import type Database from 'libsql'
import { atomic } from './database'
import type { People } from './people'

/** What databases had before they kept a list of their steps. */
const earlierSteps = [
  'chat samples',
  'parcel samples',
  'sensitive words',
  'shared templates',
  'work order samples',
]

export interface DomainSteps<Services> {
  /** What the domain brings to a database, new or old: each step is done once, by a name that stays. */
  steps?: Record<string, (services: Services) => void>
  /** What each company starts with. */
  companySteps?: Record<string, (services: Services, companyId: string) => void>
}

/** What the domains bring to a database: rules, samples, changed records. Each step is done once, in its order. */
export class Steps<Services extends { people: People }> {
  private modules: DomainSteps<Services>[] = []

  constructor(
    private readonly db: Database.Database,
    people: People,
  ) {
    const isOlder = people.companies.count() && !db.prepare(`select 1 from pragma_table_info('steps')`).get()
    // A company's own steps have its id.
    db.exec(
      `create table if not exists steps (name text, company text, primary key (name, company)) without rowid`,
    )
    if (isOlder) for (const name of earlierSteps) this.mark(name)
  }

  private mark(name: string, company = '') {
    this.db.prepare('insert into steps (name, company) values (?, ?)').run(name, company)
  }

  /** Does what this database has not seen yet. A new company needs it again, for what it starts with. */
  run(services: Services, modules = this.modules) {
    this.modules = modules
    const rows = this.db.prepare('select name, company from steps').all() as Record<string, string>[]
    const done = new Set(rows.map(({ name, company }) => `${name} ${company}`))
    const once = (name: string, company: string, step: () => void) => {
      if (done.has(`${name} ${company}`)) return
      done.add(`${name} ${company}`)
      atomic(this.db, () => {
        step()
        this.mark(name, company)
      })
    }
    for (const { steps = {}, companySteps = {} } of modules) {
      for (const [name, step] of Object.entries(steps)) once(name, '', () => step(services))
      for (const { id } of services.people.companies.list({ oldestFirst: true }))
        for (const [name, step] of Object.entries(companySteps)) once(name, id, () => step(services, id))
    }
  }
}
