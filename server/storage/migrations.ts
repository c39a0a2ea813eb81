import type Database from 'libsql'
import { atomic } from './database'
import type { People } from '../people'

/** Migrations that every database had run before the table `steps` existed. */
const initialMigrations = [
  'chat samples',
  'parcel samples',
  'sensitive words',
  'shared templates',
  'work order samples',
]

export interface DomainMigrations<Services> {
  /** Run once for each database, new or old. Their names are stored. */
  migrations?: Record<string, (services: Services) => void>
  /** Run once for each company: default records, samples, changes. */
  companyMigrations?: Record<string, (services: Services, companyId: string) => void>
}

/** Runs each database migration that is not done yet. The table `steps` lists those that are done. */
export class Migrations<Services extends { people: People }> {
  private modules: DomainMigrations<Services>[] = []

  constructor(
    private readonly db: Database.Database,
    people: People,
  ) {
    const isOldDatabase =
      people.companies.count() && !db.prepare(`select 1 from pragma_table_info('steps')`).get()
    // `company` is empty for migrations that run once for the whole database.
    db.exec(
      `create table if not exists steps (name text, company text, primary key (name, company)) without rowid`,
    )
    if (isOldDatabase) for (const name of initialMigrations) this.markDone(name)
  }

  private markDone(name: string, companyId = '') {
    this.db.prepare('insert into steps (name, company) values (?, ?)').run(name, companyId)
  }

  /** Called at each start, and when a company is added. */
  run(services: Services, modules = this.modules) {
    this.modules = modules
    const rows = this.db.prepare('select name, company from steps').all() as Record<string, string>[]
    const done = new Set(rows.map(({ name, company }) => `${name} ${company}`))
    const runOnce = (name: string, companyId: string, migrate: () => void) => {
      if (done.has(`${name} ${companyId}`)) return
      done.add(`${name} ${companyId}`)
      atomic(this.db, () => {
        migrate()
        this.markDone(name, companyId)
      })
    }
    for (const { migrations = {}, companyMigrations = {} } of modules) {
      for (const [name, migrate] of Object.entries(migrations)) runOnce(name, '', () => migrate(services))
      for (const { id } of services.people.companies.list({ isOldestFirst: true }))
        for (const [name, migrate] of Object.entries(companyMigrations))
          runOnce(name, id, () => migrate(services, id))
    }
  }
}
