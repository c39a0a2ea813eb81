import type Database from 'libsql'
import type { Page } from '../src/api/records/common'

/** What every record carries beside its own fields. */
export interface Kept {
  id: string
  companyId: string
  createId: string
  /** Milliseconds since the epoch. */
  createdAt: number
}

export type Stored<T> = T & Kept

export interface Filter<T> {
  company?: string
  owner?: string
  /** Fields that must have these values. */
  where?: Partial<T>
  /** What no field comparison can say. */
  match?: (record: Stored<T>) => boolean
  oldestFirst?: boolean
}

interface Row {
  id: string
  company: string
  owner: string
  created: number
  data: string
}

let lastId = 0n
/** 18 digits, rising, never the same twice: too long for a number, so ids are texts. */
export function newId() {
  const now = BigInt(Date.now()) * 100_000n
  lastId = now > lastId ? now : lastId + 1n
  return String(lastId)
}

/** Which page of a list a request asks for. */
export interface PageQuery {
  pageNum?: unknown
  pageSize?: unknown
}

/** Where the page begins in the list, and how many records it holds at the most. */
export function placeOf({ pageNum, pageSize }: PageQuery) {
  const size = Math.min(Math.max(Math.trunc(Number(pageSize)) || 10, 1), 500)
  const start = (Math.max(Math.trunc(Number(pageNum)) || 1, 1) - 1) * size
  return { start, size }
}

export function pageOf<T>(all: T[], query: PageQuery): Page<T> {
  const { start, size } = placeOf(query)
  return { list: all.slice(start, start + size), total: all.length }
}

/** The records of one kind, kept as JSON in the company's database. */
export class Records<T extends object> {
  private readonly one

  constructor(
    private readonly db: Database.Database,
    private readonly kind: string,
  ) {
    db.exec(`create table if not exists records (
      id text primary key, kind text not null, company text not null, owner text not null,
      created integer not null, data text not null
    );
    create index if not exists records_of_company on records (kind, company, owner);`)
    this.one = db.prepare('select * from records where kind = ? and id = ?')
  }

  insert(
    data: T,
    { company, owner = '', at = Date.now() }: { company: string; owner?: string; at?: number },
    id = newId(),
  ) {
    this.db
      .prepare('insert into records (id, kind, company, owner, created, data) values (?, ?, ?, ?, ?, ?)')
      .run(id, this.kind, company, owner, at, JSON.stringify(data))
    return this.get(id)!
  }

  get(id: string): Stored<T> | undefined {
    const row = this.one.get(this.kind, id)
    return row ? read<T>(row as Row) : undefined
  }

  /** Changes the given fields and leaves the others. */
  change(id: string, fields: Partial<T>): Stored<T> | undefined {
    const row = this.db.prepare('select data from records where kind = ? and id = ?').get(this.kind, id)
    if (!row) return
    this.db
      .prepare('update records set data = ? where kind = ? and id = ?')
      .run(JSON.stringify({ ...JSON.parse((row as Row).data), ...fields }), this.kind, id)
    return this.get(id)
  }

  remove(id: string) {
    return this.db.prepare('delete from records where kind = ? and id = ?').run(this.kind, id).changes > 0
  }

  /** The newest first. */
  list({ company, owner, where = {}, match, oldestFirst }: Filter<T> = {}): Stored<T>[] {
    const conditions = ['kind = ?']
    const values: unknown[] = [this.kind]
    const add = (condition: string, ...more: unknown[]) => {
      conditions.push(condition)
      values.push(...more)
    }
    if (company !== undefined) add('company = ?', company)
    if (owner !== undefined) add('owner = ?', owner)
    for (const [field, value] of Object.entries(where))
      if (value !== undefined)
        add('json_extract(data, ?) is ?', `$."${field.replaceAll('"', '')}"`, plain(value))
    const order = oldestFirst ? 'asc' : 'desc'
    const rows = this.db
      .prepare(
        `select * from records where ${conditions.join(' and ')} order by created ${order}, id ${order}`,
      )
      .all(...values) as Row[]
    const records = rows.map(row => read<T>(row))
    return match ? records.filter(match) : records
  }

  find(filter: Filter<T>): Stored<T> | undefined {
    return this.list(filter)[0]
  }

  page(query: PageQuery, filter: Filter<T> = {}) {
    return pageOf(this.list(filter), query)
  }
}

const plain = (value: unknown) => (typeof value === 'boolean' ? Number(value) : value)

const read = <T>({ id, company, owner, created, data }: Row): Stored<T> => ({
  ...(JSON.parse(data) as T),
  id,
  companyId: company,
  createId: owner,
  createdAt: created,
})
