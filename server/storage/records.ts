import { randomInt } from 'node:crypto'
import type Database from 'libsql'
import type { Page } from '../../src/api/records/common'
import { yieldIfNeeded } from '../../src/app/timing'
import { joinAnd, joinOr as either, conditionsOn, type Condition, type Sql } from './conditions'
import { atomic } from './database'
import { fileReferencesTable, addFileReferences } from './fileReferences'
import { PeopleIndex, type Involvement } from './peopleIndex'
import { Refused } from '../http/refused'

export type { Involvement }

interface Metadata {
  id: string
  companyId: string
  createId: string
  /** In ms since the epoch. */
  createdAt: number
}

export type Stored<T> = T & Metadata

/** Fields with a single value, unlike lists and objects. */
type Field<T> = {
  [F in keyof T]-?: T[F] extends string | number | boolean | null | undefined ? F : never
}[keyof T] &
  string
/** Filters come from requests, so a field of type `1 | 2` may be compared with any number. */
type Wide<V> = V extends number ? number : V extends string ? string : V
type ValueOf<T, F> = F extends keyof T ? Wide<T[F]> : string
type Where<T> = { [F in Field<T>]?: Condition<Wide<T[F]>> }
type Order<T> = { [F in Field<Stored<T>>]?: 'asc' | 'desc' }

/** How records of a kind are listed and searched. */
export interface Listing<T> {
  /** Fields by which lists filter and sort. */
  fields?: Field<T>[]
  /**
   * Sort orders for lists that are filtered by one field. Each gets an index: `[['createId', { isTop: 'desc' }]]`.
   * Lists of an owner or a company have an index by time anyway. For lists by another field, `{}` creates one.
   */
  orders?: [Field<Stored<T>>, Order<T>][]
  /** The people of a record and their roles. Evaluated after each save. */
  people?: (record: Stored<T>) => Involvement[]
  /** Sort key for lists by person, highest first. Default: the time of creation. */
  sortKey?: (record: Stored<T>) => number
  /** Texts that searches read, without markup, beginning with the title. */
  searchTexts?: (record: Stored<T>) => string[]
  /**
   * Fields that `searchTexts` reads: changes of other fields don't call it. Leave this out if `searchTexts` also
   * reads other records.
   */
  searchFields?: Field<T>[]
  /** Long texts. Pages only contain the beginning of those in long records: ten books on a page took over a second. */
  shortenedFields?: Field<T>[]
  /** Fields that pages leave out of long records, such as lists of files: these are JSON, which can't be shortened. */
  omittedFields?: (keyof T & string)[]
  /** Turns off the limit for a record's length, for kinds with very long texts or thousands of people. */
  isUnlimited?: boolean
}

export interface Filter<T> {
  companyId?: string
  ownerId?: string | string[]
  where?: Where<Stored<T>>
  /** At least one of these has to match: `[{ name: { contains } }, { phone: { contains } }]`. */
  any?: Where<Stored<T>>[]
  /** People who are involved in the record. Each entry has to match. */
  people?: PeopleFilter | PeopleFilter[]
  exceptIds?: string[]
  /** Condition for records that come before all others: `{ status: 1 }`. */
  first?: Where<Stored<T>>
  /** Sort order: `{ isTop: 'desc', endTime: 'asc' }`. Equal records are sorted by time. */
  order?: Order<T>
  isOldestFirst?: boolean
}

interface PeopleFilter {
  person: string | string[]
  /** Whether no record involves two of these people. Then the total is the sum of one cached total for each person. */
  isDisjoint?: boolean
  /** Any role, if left out. */
  role?: string | string[]
  /** Only together with a role. */
  state?: Condition<string | number>
}

interface Row {
  id: string
  company: string
  owner: string
  created: number
  data: string
}

const digits = (count: number, value: number | bigint) => String(value).padStart(count, '0')

let lastTime = 0n
/**
 * Creates an id: 18 rising digits, so that ids sort by time, and 20 random ones, so that nobody can guess it. It is
 * too long for a number.
 */
export function newId() {
  const time = BigInt(Date.now()) * 100_000n
  lastTime = time > lastTime ? time : lastTime + 1n
  return digits(18, lastTime) + digits(10, randomInt(1e10)) + digits(10, randomInt(1e10))
}

export interface PageQuery {
  pageNum?: unknown
  pageSize?: unknown
}

/** Returns the index of the first record on a page, and the page size. */
export function rangeOf({ pageNum, pageSize }: PageQuery) {
  const clamp = (least: number, value: number, most: number) => Math.min(Math.max(value, least), most)
  const size = clamp(1, Math.trunc(Number(pageSize)) || 10, 1000)
  const start = (clamp(1, Math.trunc(Number(pageNum)) || 1, 1e9) - 1) * size
  return { start, size }
}

export function pageOf<T>(all: T[], query: PageQuery): Page<T> {
  const { start, size } = rangeOf(query)
  return { list: all.slice(start, start + size), total: all.length }
}

const schema = `create table if not exists records (
  id text primary key, kind text not null, company text not null, owner text not null,
  created integer not null, data text not null
);
create index if not exists records_of_company on records (kind, company, owner);
${fileReferencesTable};`

interface Total {
  /** The field value that these records share, for `countBy`. */
  value?: unknown
  total: number
}

interface PageFields {
  shortenedFields: string[]
  omittedFields: string[]
}

/** Shared by all `Records` of a kind while the database is open. */
interface KindState {
  /** Parts of the `Listing`, as JSON: equal for all `Records` of a kind. */
  listing: string
  /** Cached totals, by query. */
  totals: Map<string, Total[]>
  changes: number
  indexPeople: (id: string) => void
}

const openDatabases = new WeakMap<
  Database.Database,
  { kinds: Map<string, KindState>; peopleIndex: PeopleIndex }
>()

function databaseState(db: Database.Database) {
  const existing = openDatabases.get(db)
  if (existing) return existing
  db.exec(schema)
  const state = { kinds: new Map<string, KindState>(), peopleIndex: new PeopleIndex(db) }
  openDatabases.set(db, state)
  return state
}

export function runIndexingJob(db: Database.Database, job: string) {
  const { kinds, peopleIndex } = databaseState(db)
  const { name, record } = peopleIndex.runJob(job)
  const kind = kinds.get(name)
  if (!kind) return
  if (record) kind.indexPeople(record)
  kind.totals.clear()
  kind.changes++
}

/**
 * Maximum length of a record that a user saves, in characters. Forms with the longest text and 500 photos have
 * 400,000.
 */
const maxRecordLength = 600_000
/** Characters that each save may add to a record over the limit. Records older than the limit must stay editable. */
const maxGrowth = 20_000
/** Whether a user's request is running. Changes that the server makes by itself have no limit. */
let isUserRequest = false
export function limitRecordLength<Result>(work: () => Result) {
  isUserRequest = true
  try {
    return work()
  } finally {
    isUserRequest = false
  }
}

/** Up to this total size, in bytes, a request changes a batch of records itself. Jobs change larger batches. */
const maxQuickChange = 5_000_000

/** Pages shorten the long texts of records from this size on, in bytes. `excerptLength` characters remain of each. */
const longRecordSize = 20_000
const excerptLength = 1000
/** Maximum page size for kinds with `shortenedFields` or `omittedFields`. */
const maxShortenedPageSize = 100
/** In characters. Longer records may have thousands of people, whom a job indexes. */
const maxIndexedAtOnce = 150_000
/** Characters of a record that searches read. */
export const maxSearchedLength = 20_000
/** How long a search may run before waiting requests are answered, in ms. */
const maxSearchTime = 5

const quote = (name: string) => `"${name}"`
const metadataColumns = { id: 'id', companyId: 'company', createId: 'owner', createdAt: 'created' }
/** Columns are named after the JSON path of their field, so that they can't clash with others. */
const columnOf = (field: string) => `$.${field}`

/** The records of one kind, stored as JSON. Lists read a narrow table, which only has what they filter and sort by. */
export class Records<T extends object> {
  private readonly fields: string[]
  private readonly orders
  private readonly pageFields: PageFields
  private readonly searchFields?: string[]
  private readonly isUnlimited
  private readonly people
  private readonly sortKey
  private readonly table
  private readonly textTable
  private readonly state: KindState
  private readonly peopleIndex
  private readonly statements = new Map<string, Database.Statement>()
  readonly searchTexts

  constructor(
    private readonly db: Database.Database,
    private readonly kind: string,
    {
      fields = [],
      orders = [],
      people,
      sortKey,
      searchTexts,
      searchFields,
      shortenedFields = [],
      omittedFields = [],
      isUnlimited = false,
    }: Listing<T> = {},
  ) {
    this.pageFields = { shortenedFields, omittedFields }
    this.searchFields = searchFields
    this.isUnlimited = isUnlimited
    this.fields = fields
    this.orders = orders
    this.people = people
    this.sortKey = sortKey
    this.searchTexts = searchTexts
    this.table = quote(`${kind} list`)
    this.textTable = quote(`${kind} texts`)
    const { kinds, peopleIndex } = databaseState(db)
    this.peopleIndex = peopleIndex
    const existing = kinds.get(kind)
    const listing = JSON.stringify([fields, orders, !!people, !!searchTexts])
    if (existing && existing.listing !== listing) throw new Error(`"${kind}" is listed in two ways`)
    this.state = existing ?? {
      listing,
      totals: new Map<string, Total[]>(),
      changes: 0,
      indexPeople: id => this.indexPeople(this.get(id)),
    }
    if (existing) return
    kinds.set(kind, this.state)
    atomic(this.db, () => this.createTables())
  }

  /**
   * Creates the tables for lists and searches. Rebuilds them if `fields` has changed, or if `people` or `searchTexts`
   * is new.
   */
  private createTables() {
    const columns = ['company', 'created', 'id', 'owner', ...this.fields.map(columnOf)]
    const isCurrent =
      this.columnsOf('list').join() === columns.join() &&
      this.columnsOf('texts').length > 0 === !!this.searchTexts &&
      (!this.people || this.all('select 1 from involved_people where kind = ? limit 1', this.kind).length > 0)
    if (!isCurrent)
      this.db.exec(`drop table if exists ${this.table}; drop table if exists ${this.textTable};
        create table ${this.table} (${columns.map(quote).join()}, primary key (company, created, id)) without rowid;
        ${this.searchTexts ? `create table ${this.textTable} (id text primary key, words text not null);` : ''}`)
    this.createIndexes()
    if (!isCurrent)
      for (const { id } of this.all<Row>('select id from records where kind = ?', this.kind))
        this.updateIndexes(this.get(id)!)
  }

  private columnsOf = (table: 'list' | 'texts') =>
    this.all<{ name: string }>('select name from pragma_table_info(?)', `${this.kind} ${table}`).map(
      ({ name }) => name,
    )

  private createIndexes() {
    const nameOf = (field: string) => metadataColumns[field as keyof Metadata] ?? columnOf(field)
    // SQLite appends the primary key to each index, so results within a company are sorted by time.
    const indexes = [
      ['id'],
      ['owner', 'created', 'id'],
      ...this.fields.map(field => [columnOf(field)]),
      ...this.orders.map(([groupField, order]) => {
        const columns = Object.entries(order).map(([field, direction]) => `${nameOf(field)} ${direction}`)
        return [nameOf(groupField), ...columns, 'created desc', 'id desc']
      }),
    ].map(columns => ({ columns, name: `${this.kind} by ${columns.join(', ')}` }))
    // Indexes are named after their columns, so that outdated ones are recognized.
    const existing = this.all<{ name: string }>(
      "select name from sqlite_master where type = 'index' and tbl_name = ? and sql is not null",
      `${this.kind} list`,
    )
    for (const { name } of existing)
      if (!indexes.some(index => index.name === name)) this.db.exec(`drop index ${quote(name)}`)
    for (const { name, columns } of indexes)
      this.db.exec(`create ${columns[0] === 'id' ? 'unique' : ''} index if not exists ${quote(name)}
        on ${this.table} (${columns.map(column => column.replace(/^\S+/, quote)).join()})`)
  }

  /** Rises with each change, so that caches of data from these records know when they are outdated. */
  get changes() {
    return this.state.changes
  }

  private markChanged() {
    this.state.totals.clear()
    this.state.changes++
  }

  /** Refuses long records, which would take too long whenever somebody opens them. */
  private checkLength(text: string, id = '') {
    if (!isUserRequest || this.isUnlimited || text.length <= maxRecordLength) return
    const [saved] = this.all<{ size: number }>('select length(data) as size from records where id = ?', id)
    if (!saved || text.length > saved.size + maxGrowth) throw new Refused('内容过长，请删减后重试')
  }

  /** Updates the tables for lists and searches. Returns the record, which may be slow to read again. */
  private updateIndexes(record: Stored<T>, size = 0, changes: object = {}) {
    const { id } = record
    const values = this.fields.map(field => `, json_extract(fields, '$.${field}')`)
    // Reads the fields from a short JSON text: the database would search a long record once for each field.
    this.run(
      `insert or replace into ${this.table} select company, created, id, owner ${values.join('')}
        from records cross join (select ? as fields) where id = ?`,
      JSON.stringify(record, this.fields),
      id,
    )
    this.markChanged()
    const changed = Object.keys(changes)
    const hasSameTexts = changed.length && this.searchFields?.every(field => !changed.includes(field))
    if (this.searchTexts && !hasSameTexts) {
      // The database only lowercases English letters, so the texts are stored in lowercase.
      const words = this.searchTexts(record).join('\n').slice(0, maxSearchedLength).toLowerCase()
      this.run(`insert or replace into ${this.textTable} values (?, ?)`, id, words)
    }
    if (this.people && size > maxIndexedAtOnce) this.peopleIndex.saveLater(this.kind, id)
    else this.indexPeople(record)
    return record
  }

  private indexPeople(record?: Stored<T>) {
    if (!record || !this.people) return
    const sortKey = this.sortKey?.(record) ?? record.createdAt
    this.peopleIndex.save(this.kind, record.id, sortKey, this.people(record))
  }

  insert(
    data: T,
    {
      companyId,
      ownerId = '',
      createdAt = Date.now(),
    }: { companyId: string; ownerId?: string; createdAt?: number },
    id = newId(),
  ) {
    const text = JSON.stringify(data)
    this.checkLength(text)
    return atomic(this.db, () => {
      this.run(
        'insert into records (id, kind, company, owner, created, data) values (?, ?, ?, ?, ?, ?)',
        ...[id, this.kind, companyId, ownerId, createdAt, text],
      )
      addFileReferences((sql, ...values) => this.run(sql, ...values), id, text)
      return this.updateIndexes(
        readRow<T>({ id, company: companyId, owner: ownerId, created: createdAt, data: text }),
        text.length,
      )
    })
  }

  get(id: string): Stored<T> | undefined {
    const [row] = this.all<Row>('select * from records where kind = ? and id = ?', this.kind, id)
    return row && readRow<T>(row)
  }

  /**
   * Changes the given fields and keeps the others. Accepts a record too, which saves reading it again, but none from
   * `page`, since its texts may be shortened.
   */
  change(idOrRecord: string | Stored<T>, fields: Partial<T>): Stored<T> | undefined {
    return atomic(this.db, () => {
      const record = typeof idOrRecord === 'string' ? this.get(idOrRecord) : idOrRecord
      if (!record) return
      const { id, companyId, createId: owner, createdAt: created, ...before } = record
      const data = JSON.stringify({ ...before, ...fields })
      this.checkLength(data, id)
      this.run('update records set data = ? where id = ?', data, id)
      addFileReferences((sql, ...values) => this.run(sql, ...values), id, data)
      return this.updateIndexes(
        readRow<T>({ id, company: companyId, owner, created, data }),
        data.length,
        fields,
      )
    })
  }

  handOver(id: string, ownerId: string) {
    return atomic(this.db, () => {
      this.run('update records set owner = ? where kind = ? and id = ?', ownerId, this.kind, id)
      return this.change(id, {})
    })
  }

  /** Rebuilds the people index, for migrations after `people` has changed. */
  reindexPeople() {
    for (const id of this.ids()) this.indexPeople(this.get(id))
    this.markChanged()
  }

  remove(id: string) {
    return atomic(this.db, () => {
      if (!this.run('delete from records where kind = ? and id = ?', this.kind, id)) return false
      this.run(`delete from ${this.table} where id = ?`, id)
      if (this.people) this.peopleIndex.remove(this.kind, id)
      if (this.searchTexts) this.run(`delete from ${this.textTable} where id = ?`, id)
      this.markChanged()
      return true
    })
  }

  /** Newest first by default. */
  list(filter: Filter<T> = {}): Stored<T>[] {
    return this.select(filter, { start: 0, size: -1 })
  }

  find(filter: Filter<T>): Stored<T> | undefined {
    return this.select(filter, { start: 0, size: 1 })[0]
  }

  /** Pagination: returns a page of the records, and their total number. */
  page(query: PageQuery, filter: Filter<T> = {}): Page<Stored<T>> {
    return { list: this.getMany(this.idsOnPage(query, filter), this.pageFields), total: this.count(filter) }
  }

  /** A page for `streamPage` that reads its records one by one. For records with thousands of people. */
  lazyPage<Shown>(query: PageQuery, filter: Filter<T>, show: (record: Stored<T>) => Shown) {
    const ids = this.idsOnPage(query, filter)
    const list = function* (this: Records<T>) {
      for (const id of ids) yield* this.getMany([id], this.pageFields).map(show)
    }
    return { list: list.call(this), total: this.count(filter) }
  }

  private idsOnPage(query: PageQuery, filter: Filter<T>) {
    const isLong = Object.values(this.pageFields).some(({ length }) => length)
    const pageSize = isLong ? Math.min(Number(query.pageSize) || 10, maxShortenedPageSize) : query.pageSize
    return this.ids(filter, rangeOf({ ...query, pageSize }))
  }

  count(filter: Filter<T> = {}, condition?: Sql): number {
    const personFilters = condition ? [] : this.splitByPerson(filter)
    if (personFilters[0]?.isDisjoint)
      return personFilters.reduce((sum, people) => sum + this.count({ ...filter, people }), 0)
    const { id, from, values } = this.query(filter, undefined, condition)
    const counted = personFilters.length ? `distinct ${id}` : '*'
    return this.cachedTotals(`select count(${counted}) as total ${from}`, values)[0].total
  }

  countBy<F extends Field<T> | 'createId'>(field: F, filter: Filter<T> = {}): Map<ValueOf<T, F>, number> {
    const { from, values } = this.query(filter, true)
    const groups = this.cachedTotals(
      `select ${this.column(field)} as value, count(*) as total ${from} group by value`,
      values,
    )
    return new Map(groups.map(({ value, total }) => [value as ValueOf<T, F>, total]))
  }

  /** Returns a query for the values of a field, for `among` in a filter. */
  valuesOf(field: Field<T>, filter: Filter<T>): Sql {
    const { from, values } = this.query(filter, true)
    // With the number of changes, other kinds of records don't use totals that they cached before a change here.
    return [`select ${this.column(field)} ${from} and ? is not null`, ...values, this.changes]
  }

  sum(field: Field<T>, filter: Filter<T> = {}): number {
    const { from, values } = this.query(filter, true)
    return this.cachedTotals(`select coalesce(sum(${this.column(field)}), 0) as total ${from}`, values)[0]
      .total
  }

  private cachedTotals(sql: string, values: unknown[]) {
    const key = JSON.stringify([sql, values])
    // Long queries are not cached: those with thousands of people would fill the memory.
    if (key.length > 5000) return this.all<Total>(sql, ...values)
    const { totals } = this.state
    const cached = totals.get(key)
    if (cached) return cached
    const found = this.all<Total>(sql, ...values)
    // Totals from a transaction are not cached, since it may be rolled back.
    if (!this.db.inTransaction) {
      if (totals.size >= 1000) totals.clear()
      totals.set(key, found)
    }
    return found
  }

  /** Returns ids only. For thousands of records, this is ten times as fast as reading them. */
  ids({ first, ...filter }: Filter<T> = {}, { start, size } = { start: 0, size: -1 }): string[] {
    if (!first) return this.findIds(filter, { start, size })
    // Two queries: sorting by the condition would read all records for each page.
    const [condition, ...values] = joinAnd(this.conditions(first))
    const firstIds = this.findIds(filter, { start, size }, [condition, ...values])
    if (firstIds.length === size) return firstIds
    const skipped = start && !firstIds.length ? this.count(filter, [condition, ...values]) : start
    const range = { start: start - skipped, size: size < 0 ? size : size - firstIds.length }
    return [...firstIds, ...this.findIds(filter, range, [`(${condition}) is not true`, ...values])]
  }

  private findIds(filter: Filter<T>, { start, size }: { start: number; size: number }, condition?: Sql) {
    const direction = filter.isOldestFirst ? 'asc' : 'desc'
    const personFilters = condition ? [] : this.splitByPerson(filter)
    if (personFilters.length) {
      // The index has each person's records in order, so a page can be merged from them without reading the rest.
      const parts = personFilters.map(people => this.query({ ...filter, people }))
      const selections = parts.map(({ id, time, from }) => `select ${id} as id, ${time[0]} as time ${from}`)
      const sql = `${selections.join(' union ')} order by time ${direction}, id ${direction} limit ? offset ?`
      return this.all<Row>(sql, ...parts.flatMap(part => part.values), size, start).map(({ id }) => id)
    }
    const { id, from, time, values } = this.query(filter, undefined, condition)
    const order = [
      ...Object.entries(filter.order ?? {}).map(
        ([field, fieldDirection]) => `${this.column(field)} ${fieldDirection === 'desc' ? 'desc' : 'asc'}`,
      ),
      ...time.map(column => `${column} ${direction}`),
    ]
    const sql = `select ${id} as id ${from} order by ${order.join()} limit ? offset ?`
    return this.all<Row>(sql, ...values, size, start).map(({ id }) => id)
  }

  /**
   * Returns some fields of the records, from the table for lists. For thousands of records, this is ten times as fast
   * as reading them.
   */
  pluck<F extends Field<Stored<T>>>(
    fields: F[],
    filter: Filter<T> = {},
    { start, size } = { start: 0, size: -1 },
  ) {
    const direction = filter.isOldestFirst ? 'asc' : 'desc'
    const { id, time, from, values } = this.query(filter, true)
    const columns = fields.map(field => `, ${this.column(field)} as ${quote(field)}`).join('')
    return this.all<{ id: string } & Pick<Stored<T>, F & keyof Stored<T>>>(
      `select ${id} as id ${columns} ${from}
        order by ${time.map(column => `${column} ${direction}`).join()} limit ? offset ?`,
      ...[...values, size, start],
    )
  }

  /** Whether the records are small enough to be changed in a single request. */
  canChangeAtOnce(ids: string[]) {
    const [{ size }] = this.all<{ size: number }>(
      'select coalesce(sum(octet_length(data)), 0) as size from records where id in (select value from json_each(?))',
      JSON.stringify(ids),
    )
    return size <= maxQuickChange
  }

  private select(filter: Filter<T>, range: { start: number; size: number }) {
    return this.getMany(this.ids(filter, range))
  }

  /**
   * Returns the records with these ids, in the same order. The given fields of long records are shortened or left
   * out.
   */
  getMany(
    ids: string[],
    { shortenedFields, omittedFields }: PageFields = { shortenedFields: [], omittedFields: [] },
  ) {
    const shortenings = shortenedFields.map(
      field => `, '$.${field}', substr(data ->> '$.${field}', 1, ${excerptLength})`,
    )
    const omissions = omittedFields.map(field => `, '$.${field}'`)
    const shortData = `json_remove(json_set(data${shortenings.join('')})${omissions.join('')})`
    const data =
      shortenings.length || omissions.length
        ? `case when octet_length(data) > ${longRecordSize} then ${shortData} else data end as data`
        : 'data'
    // A single query: reading the people of a large company one by one took 200 ms. The "+" makes the database search
    // by id, since checking all 20,000 records of the kind took 8 ms.
    const rows = this.all<Row>(
      `select id, company, owner, created, ${data} from records
        where +kind = ? and id in (select value from json_each(?))`,
      this.kind,
      JSON.stringify(ids),
    )
    const records = new Map(rows.map(row => [row.id, readRow<T>(row)]))
    return ids.flatMap(id => records.get(id) ?? [])
  }

  /**
   * Returns the ids of records that contain any of these lowercase words: those with the most words first, otherwise
   * in the order of the filter. The texts are read in batches, so that other requests run in between.
   */
  async search(words: string[], filter: Filter<T>, maxResults = 50) {
    if (!words.length) return []
    const ids = this.ids(filter)
    const count = words.map(() => '(instr(words, ?) > 0)').join(' + ')
    const counts = new Map<string, number>()
    for (let start = 0, size = 50; start < ids.length;) {
      await yieldIfNeeded(maxSearchTime)
      const begin = performance.now()
      const rows = this.all<{ id: string; count: number }>(
        `select id, ${count} as count from ${this.textTable}
          where id in (select value from json_each(?)) and count > 0`,
        ...[...words, JSON.stringify(ids.slice(start, start + size))],
      )
      for (const { id, count } of rows) counts.set(id, count)
      start += size
      // Adapts the batch size to the time limit: some texts are a line, others a book.
      size = Math.ceil(Math.min(2 * size, (size * maxSearchTime) / (performance.now() - begin)))
    }
    return ids
      .filter(id => counts.has(id))
      .sort((one, other) => counts.get(other)! - counts.get(one)!)
      .slice(0, maxResults)
  }

  /** Splits a filter for up to 50 people into one for each person. A record may match several of them. */
  private splitByPerson({ people = [], order }: Filter<T>): PeopleFilter[] {
    const [firstFilter, ...otherFilters] = [people].flat() as (PeopleFilter | undefined)[]
    const personIds = new Set([firstFilter?.person ?? []].flat())
    if (!firstFilter || otherFilters.length || order || personIds.size < 2 || personIds.size > 50) return []
    return [...personIds].map(person => ({ ...firstFilter, person }))
  }

  /** Returns the part of a query that selects the records, with the columns for their ids and times. */
  private query(
    { companyId, ownerId, where = {}, any, order, people = [], exceptIds }: Filter<T>,
    hasFields = !!order,
    condition?: Sql,
  ) {
    const conditions = [
      // An owner has fewer records than a company. The "+" makes the database search by owner.
      ...conditionsOn(typeof ownerId === 'string' ? '+list.company' : 'list.company', companyId),
      ...conditionsOn('list.owner', ownerId),
      ...this.conditions(where),
    ]
    if (condition) conditions.push(condition)
    if (any) conditions.push(either(any.map(each => joinAnd(this.conditions(each)))))

    const filters = [people].flat()
    // The people index is sorted by person, role and sort key, so a page can be read without the rest.
    const mainFilter =
      filters.find(({ person, role }) => ![person, role].some(Array.isArray)) ??
      filters.find(({ person }) => !Array.isArray(person))
    const id = mainFilter ? 'lead.record' : 'list.id'
    // The people index is enough to count the records of a person.
    const isIndexEnough = mainFilter && !hasFields && !conditions.length
    if (mainFilter) {
      if (!isIndexEnough) conditions.push(['lead.record = list.id'])
      const hasSeveralRoles = Array.isArray(mainFilter.role)
      conditions.push(
        ...this.involvementConditions(hasSeveralRoles ? { person: mainFilter.person } : mainFilter, 'lead.'),
      )
      if (hasSeveralRoles) {
        const [sql, ...values] = joinAnd(this.involvementConditions(mainFilter))
        const sameRecord = 'created = lead.created and record = lead.record'
        conditions.push([`exists (select 1 from involved_people where ${sameRecord} and ${sql})`, ...values])
      }
    }
    for (const other of filters.filter(each => each !== mainFilter)) {
      const [sql, ...values] = joinAnd(this.involvementConditions(other))
      conditions.push([`${id} in (select record from involved_people where ${sql})`, ...values])
    }
    if (exceptIds)
      conditions.push([`${id} not in (select value from json_each(?))`, JSON.stringify(exceptIds)])

    const [sql, ...values] = joinAnd(conditions)
    const tables = [mainFilter && 'involved_people as lead', !isIndexEnough && `${this.table} as list`]
    return {
      id,
      from: `from ${tables.filter(Boolean).join(' cross join ')} where ${sql}`,
      time: mainFilter ? ['lead.created', 'lead.record'] : ['list.created', 'list.id'],
      values,
    }
  }

  private involvementConditions = ({ person, role, state }: PeopleFilter, table = ''): Sql[] => [
    [`${table}kind = ?`, this.kind],
    ...conditionsOn(`${table}person`, person),
    ...conditionsOn(`${table}role`, role ?? ''),
    ...conditionsOn(`${table}state`, state),
  ]

  private conditions = (where: object) =>
    Object.entries(where).flatMap(([field, wanted]) => conditionsOn(this.column(field), wanted))

  private column(field: string) {
    if (Object.hasOwn(metadataColumns, field)) return `list.${metadataColumns[field as keyof Metadata]}`
    if (!/^\w+$/.test(field)) throw new Error(`"${this.kind}" has no field ${field}`)
    // Fields that are not in `Listing.fields` work too, but make a list slower.
    if (!this.fields.includes(field))
      return `(select json_extract(data, '$.${field}') from records where id = list.id)`
    return `list.${quote(columnOf(field))}`
  }

  private all<Found>(sql: string, ...values: unknown[]) {
    return this.statement(sql).all(values) as Found[]
  }

  private run(sql: string, ...values: unknown[]) {
    return this.statement(sql).run(values).changes
  }

  private statement(sql: string) {
    const prepared = this.statements.get(sql) ?? this.db.prepare(sql)
    this.statements.set(sql, prepared)
    return prepared
  }
}

/** Adds the columns to the parsed object: copying thousands of objects with a spread takes ten times as long. */
const readRow = <T extends object>({ id, company: companyId, owner, created, data }: Row) =>
  Object.assign(JSON.parse(data) as object, {
    id,
    companyId,
    createId: owner,
    createdAt: created,
  }) as Stored<T>
