import { randomInt } from 'node:crypto'
import type Database from 'libsql'
import type { Page } from '../src/api/records/common'
import { breathe } from '../src/app/timing'
import { all, any as either, conditionsOn, type Condition, type Sql } from './conditions'
import { atomic } from './database'
import { filePlaces, noteFiles } from './filePlaces'
import { PeopleLists, type Involvement } from './peopleLists'
import { Refused } from './refused'

export type { Involvement }

/** What every record carries beside its own fields. */
interface Kept {
  id: string
  companyId: string
  createId: string
  /** Milliseconds since the epoch. */
  createdAt: number
}

export type Stored<T> = T & Kept

/** The fields of a record that hold a single value. */
type Field<T> = {
  [F in keyof T]-?: T[F] extends string | number | boolean | null | undefined ? F : never
}[keyof T] &
  string
/** Filters come from requests: a field of `1 | 2` is compared with any number. */
type Wide<V> = V extends number ? number : V extends string ? string : V
type ValueOf<T, F> = F extends keyof T ? Wide<T[F]> : string
type Where<T> = { [F in Field<T>]?: Condition<Wide<T[F]>> }
type Order<T> = { [F in Field<Stored<T>>]?: 'asc' | 'desc' }

/** How the records of a kind are listed. */
export interface Listing<T> {
  /** What lists filter and sort by. */
  fields?: Field<T>[]
  /**
   * By what lists are sorted that share the value of a field: `[['createId', { isTop: 'desc' }]]`. What one owner or
   * company has comes in the order of time by itself; for other fields `{}` asks for that.
   */
  orders?: [Field<Stored<T>>, Order<T>][]
  /** Who has what to do with a record. It is asked whenever the record is saved. */
  people?: (record: Stored<T>) => Involvement[]
  /** By what the lists of these people go, the greatest first; without it, by the age of the records. */
  place?: (record: Stored<T>) => number
  /** What `search` reads of a record, its title first, as plain text. It is asked whenever the record is saved. */
  texts?: (record: Stored<T>) => string[]
  /** What these texts are made of. Without it they are made anew with each change: some come from other records. */
  textFields?: Field<T>[]
  /** Long texts: pages hold their beginning, since ten books in one took more than a second. */
  long?: Field<T>[]
  /** What pages don't show, such as lists of files: long records come without it. Cut, it would be no JSON. */
  unlisted?: (keyof T & string)[]
  /** Thousands of people stand in its records, or add to them: these have no limit as a whole. */
  isForMany?: boolean
}

/** Which records a list shows. */
export interface Filter<T> {
  company?: string
  owner?: string | string[]
  where?: Where<Stored<T>>
  /** At least one of these holds: `[{ name: { contains } }, { phone: { contains } }]`. */
  any?: Where<Stored<T>>[]
  /** Who has to have something to do with the record. Of several, each does. */
  people?: Involved | Involved[]
  /** The ids of records to leave out. */
  except?: string[]
  /** What comes before all others: `{ status: 1 }`. */
  first?: Where<Stored<T>>
  /** What comes first: `{ isTop: 'desc', endTime: 'asc' }`. Among equals the newest does. */
  order?: Order<T>
  oldestFirst?: boolean
}

interface Involved {
  person: string | string[]
  /** No record concerns two of them. Their totals are then shared with others who look at some of the same. */
  isApart?: boolean
  /** Any, when left out. */
  role?: string | string[]
  /** For someone in a role. */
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
/** 18 rising digits, so that ids sort by time, and 20 that nobody guesses. Too long for a number: ids are texts. */
export function newId() {
  const time = BigInt(Date.now()) * 100_000n
  lastTime = time > lastTime ? time : lastTime + 1n
  return digits(18, lastTime) + digits(10, randomInt(1e10)) + digits(10, randomInt(1e10))
}

/** Which page of a list a request asks for. */
export interface PageQuery {
  pageNum?: unknown
  pageSize?: unknown
}

/** Where the page begins in the list, and how many records it holds at the most. */
export function placeOf({ pageNum, pageSize }: PageQuery) {
  const between = (least: number, value: number, most: number) => Math.min(Math.max(value, least), most)
  const size = between(1, Math.trunc(Number(pageSize)) || 10, 1000)
  const start = (between(1, Math.trunc(Number(pageNum)) || 1, 1e9) - 1) * size
  return { start, size }
}

export function pageOf<T>(all: T[], query: PageQuery): Page<T> {
  const { start, size } = placeOf(query)
  return { list: all.slice(start, start + size), total: all.length }
}

const schema = `create table if not exists records (
  id text primary key, kind text not null, company text not null, owner text not null,
  created integer not null, data text not null
);
create index if not exists records_of_company on records (kind, company, owner);
${filePlaces};`

interface Total {
  /** Of the field by which records are counted. */
  value?: unknown
  total: number
}

/** What pages have less of. */
interface Shortened {
  long: string[]
  unlisted: string[]
}

/** What is known of a kind while its database is open. */
interface Kind {
  /** How it is listed. */
  listing: string
  /** How long its lists are. */
  totals: Map<string, Total[]>
  /** How often its records have changed. */
  changes: number
  /** Lists a record for its people, as it is now. */
  listPeople: (id: string) => void
}

const opened = new WeakMap<Database.Database, { kinds: Map<string, Kind>; peopleLists: PeopleLists }>()

function open(db: Database.Database) {
  const known = opened.get(db)
  if (known) return known
  db.exec(schema)
  const fresh = { kinds: new Map<string, Kind>(), peopleLists: new PeopleLists(db) }
  opened.set(db, fresh)
  return fresh
}

/** Lists a record for its people, or for some more of them. */
export function listPeople(db: Database.Database, left: string) {
  const { kinds, peopleLists } = open(db)
  const { name, record } = peopleLists.goOn(left)
  const kind = kinds.get(name)
  if (!kind) return
  if (record) kind.listPeople(record)
  kind.totals.clear()
  kind.changes++
}

/** Characters of a record that somebody saves. Forms with an editor's longest text and 500 photos have 400,000. */
const longestRecord = 600_000
/** So much longer a record may get that was stored before there was a limit: it has to be finished. */
const lastWords = 20_000
/** Somebody's request is being done. What the server does by itself is never refused. */
let isAsked = false
export function withLimits<Result>(work: () => Result) {
  isAsked = true
  try {
    return work()
  } finally {
    isAsked = false
  }
}

/** Bytes that one request changes in some records. */
const shortInAll = 5_000_000

/** Bytes of a record from which on pages shorten its long texts, and the characters that stay of each. */
const longRecord = 20_000
const beginning = 1000
/** Records on one page of a kind that may be long. */
const mostLong = 100
/** Characters of a record from which on its people, some thousand, are listed behind the request that saves it. */
const manyPeople = 150_000
/** Characters that searches read of a record. */
export const longestSearched = 20_000
/** Milliseconds that a search goes on before waiting requests are answered. */
const turn = 5

const quoted = (name: string) => `"${name}"`
const keptColumns = { id: 'id', companyId: 'company', createId: 'owner', createdAt: 'created' }
/** A field's column is called as its place in the data: it can't clash with the others. */
const columnOf = (field: string) => `$.${field}`

/**
 * The records of one kind, kept as JSON in the company's database. Lists read a narrow table beside them,
 * which has only what the kind is listed by.
 */
export class Records<T extends object> {
  private readonly fields: string[]
  private readonly orders
  private readonly shortened: Shortened
  private readonly textFields?: string[]
  private readonly isForMany
  private readonly people
  private readonly place
  private readonly table
  private readonly textTable
  private readonly known: Kind
  private readonly peopleLists
  private readonly statements = new Map<string, Database.Statement>()
  readonly texts

  constructor(
    private readonly db: Database.Database,
    private readonly kind: string,
    {
      fields = [],
      orders = [],
      people,
      place,
      texts,
      textFields,
      long = [],
      unlisted = [],
      isForMany = false,
    }: Listing<T> = {},
  ) {
    this.shortened = { long, unlisted }
    this.textFields = textFields
    this.isForMany = isForMany
    this.fields = fields
    this.orders = orders
    this.people = people
    this.place = place
    this.texts = texts
    this.table = quoted(`${kind} list`)
    this.textTable = quoted(`${kind} texts`)
    const { kinds, peopleLists } = open(db)
    this.peopleLists = peopleLists
    const known = kinds.get(kind)
    const listing = JSON.stringify([fields, orders, !!people, !!texts])
    if (known && known.listing !== listing) throw new Error(`"${kind}" is listed in two ways`)
    this.known = known ?? {
      listing,
      totals: new Map<string, Total[]>(),
      changes: 0,
      listPeople: id => this.listPeople(this.get(id)),
    }
    if (known) return
    kinds.set(kind, this.known)
    atomic(this.db, () => this.makeList())
  }

  /** Makes the lists, anew when a version lists by other fields than the one before, or first by people or texts. */
  private makeList() {
    const columns = ['company', 'created', 'id', 'owner', ...this.fields.map(columnOf)]
    const isMade =
      this.columnsOf('list').join() === columns.join() &&
      this.columnsOf('texts').length > 0 === !!this.texts &&
      (!this.people || this.all('select 1 from involved_people where kind = ? limit 1', this.kind).length > 0)
    if (!isMade)
      this.db.exec(`drop table if exists ${this.table}; drop table if exists ${this.textTable};
        create table ${this.table} (${columns.map(quoted).join()}, primary key (company, created, id)) without rowid;
        ${this.texts ? `create table ${this.textTable} (id text primary key, words text not null);` : ''}`)
    this.makeIndexes()
    if (!isMade)
      for (const { id } of this.all<Row>('select id from records where kind = ?', this.kind))
        this.enlist(this.get(id)!)
  }

  private columnsOf = (table: 'list' | 'texts') =>
    this.all<{ name: string }>('select name from pragma_table_info(?)', `${this.kind} ${table}`).map(
      ({ name }) => name,
    )

  private makeIndexes() {
    const nameOf = (field: string) => keptColumns[field as keyof Kept] ?? columnOf(field)
    // Behind its columns each index has the primary key: what it finds comes in the order of time.
    const wanted = [
      ['id'],
      ['owner', 'created', 'id'],
      ...this.fields.map(field => [columnOf(field)]),
      ...this.orders.map(([shared, order]) => {
        const columns = Object.entries(order).map(([field, way]) => `${nameOf(field)} ${way}`)
        return [nameOf(shared), ...columns, 'created desc', 'id desc']
      }),
    ].map(columns => ({ columns, name: `${this.kind} by ${columns.join(', ')}` }))
    // An index is called after its columns, so that those of another version are known by their names.
    const present = this.all<{ name: string }>(
      "select name from sqlite_master where type = 'index' and tbl_name = ? and sql is not null",
      `${this.kind} list`,
    )
    for (const { name } of present)
      if (!wanted.some(index => index.name === name)) this.db.exec(`drop index ${quoted(name)}`)
    for (const { name, columns } of wanted)
      this.db.exec(`create ${columns[0] === 'id' ? 'unique' : ''} index if not exists ${quoted(name)}
        on ${this.table} (${columns.map(column => column.replace(/^\S+/, quoted)).join()})`)
  }

  /** Rises with each change: what was made of the records stands while this does. */
  get changes() {
    return this.known.changes
  }

  private noteChange() {
    this.known.totals.clear()
    this.known.changes++
  }

  /** Refuses what would take too long whenever somebody looks at it. */
  private checkLength(text: string, id = '') {
    if (!isAsked || this.isForMany || text.length <= longestRecord) return
    const [before] = this.all<{ size: number }>('select length(data) as size from records where id = ?', id)
    if (!before || text.length > before.size + lastWords) throw new Refused('内容过长，请删减后重试')
  }

  /**
   * Brings the lists up to date with a record, or with the changes of one. It is handed on, since one for thousands
   * is slow to read.
   */
  private enlist(record: Stored<T>, size = 0, changes: object = {}) {
    const { id } = record
    const values = this.fields.map(field => `, json_extract(fields, '$.${field}')`)
    // From a text of their own: in that of thousands of people each would be looked for anew.
    this.run(
      `insert or replace into ${this.table} select company, created, id, owner ${values.join('')}
        from records cross join (select ? as fields) where id = ?`,
      JSON.stringify(record, this.fields),
      id,
    )
    this.noteChange()
    const changed = Object.keys(changes)
    const hasSameTexts = changed.length && this.textFields?.every(field => !changed.includes(field))
    if (this.texts && !hasSameTexts) {
      // The database knows no small letters but the English ones.
      const words = this.texts(record).join('\n').slice(0, longestSearched).toLowerCase()
      this.run(`insert or replace into ${this.textTable} values (?, ?)`, id, words)
    }
    if (this.people && size > manyPeople) this.peopleLists.leaveWhole(this.kind, id)
    else this.listPeople(record)
    return record
  }

  private listPeople(record?: Stored<T>) {
    if (!record || !this.people) return
    const place = this.place?.(record) ?? record.createdAt
    this.peopleLists.save(this.kind, record.id, place, this.people(record))
  }

  insert(
    data: T,
    { company, owner = '', at = Date.now() }: { company: string; owner?: string; at?: number },
    id = newId(),
  ) {
    const text = JSON.stringify(data)
    this.checkLength(text)
    return atomic(this.db, () => {
      this.run(
        'insert into records (id, kind, company, owner, created, data) values (?, ?, ?, ?, ?, ?)',
        ...[id, this.kind, company, owner, at, text],
      )
      noteFiles((sql, ...values) => this.run(sql, ...values), id, text)
      return this.enlist(read<T>({ id, company, owner, created: at, data: text }), text.length)
    })
  }

  get(id: string): Stored<T> | undefined {
    const [row] = this.all<Row>('select * from records where kind = ? and id = ?', this.kind, id)
    return row && read<T>(row)
  }

  /** Changes the given fields and leaves the others. Whoever has just read a long record spares reading it again. */
  change(which: string | Stored<T>, fields: Partial<T>): Stored<T> | undefined {
    return atomic(this.db, () => {
      const record = typeof which === 'string' ? this.get(which) : which
      if (!record) return
      const { id, companyId: company, createId: owner, createdAt: created, ...before } = record
      const data = JSON.stringify({ ...before, ...fields })
      this.checkLength(data, id)
      this.run('update records set data = ? where id = ?', data, id)
      noteFiles((sql, ...values) => this.run(sql, ...values), id, data)
      return this.enlist(read<T>({ id, company, owner, created, data }), data.length, fields)
    })
  }

  /** Makes it somebody else's. */
  handOver(id: string, owner: string) {
    return atomic(this.db, () => {
      this.run('update records set owner = ? where kind = ? and id = ?', owner, this.kind, id)
      return this.change(id, {})
    })
  }

  /** Lists all of them for their people anew, for a version that says more of these. */
  relist() {
    for (const id of this.ids()) this.listPeople(this.get(id))
    this.noteChange()
  }

  remove(id: string) {
    return atomic(this.db, () => {
      if (!this.run('delete from records where kind = ? and id = ?', this.kind, id)) return false
      this.run(`delete from ${this.table} where id = ?`, id)
      if (this.people) this.peopleLists.remove(this.kind, id)
      if (this.texts) this.run(`delete from ${this.textTable} where id = ?`, id)
      this.noteChange()
      return true
    })
  }

  /** The newest first. */
  list(filter: Filter<T> = {}): Stored<T>[] {
    return this.select(filter, { start: 0, size: -1 })
  }

  find(filter: Filter<T>): Stored<T> | undefined {
    return this.select(filter, { start: 0, size: 1 })[0]
  }

  page(query: PageQuery, filter: Filter<T> = {}): Page<Stored<T>> {
    return { list: this.named(this.idsOnPage(query, filter), this.shortened), total: this.count(filter) }
  }

  /** The same of records that may hold thousands of people: `pageText` sends each before the next one is read. */
  pageInTurns<Shown>(query: PageQuery, filter: Filter<T>, show: (record: Stored<T>) => Shown) {
    const ids = this.idsOnPage(query, filter)
    const list = function* (this: Records<T>) {
      for (const id of ids) yield* this.named([id], this.shortened).map(show)
    }
    return { list: list.call(this), total: this.count(filter) }
  }

  private idsOnPage(query: PageQuery, filter: Filter<T>) {
    const isLong = Object.values(this.shortened).some(({ length }) => length)
    const pageSize = isLong ? Math.min(Number(query.pageSize) || 10, mostLong) : query.pageSize
    return this.ids(filter, placeOf({ ...query, pageSize }))
  }

  count(filter: Filter<T> = {}, also?: Sql): number {
    const anyOf = also ? [] : this.anyOf(filter)
    if (anyOf[0]?.isApart) return anyOf.reduce((sum, people) => sum + this.count({ ...filter, people }), 0)
    const { id, from, values } = this.query(filter, undefined, also)
    const what = anyOf.length ? `distinct ${id}` : '*'
    return this.counted(`select count(${what}) as total ${from}`, values)[0].total
  }

  /** How many records have each value of a field. */
  countBy<F extends Field<T> | 'createId'>(field: F, filter: Filter<T> = {}): Map<ValueOf<T, F>, number> {
    const { from, values } = this.query(filter, true)
    const groups = this.counted(
      `select ${this.column(field)} as value, count(*) as total ${from} group by value`,
      values,
    )
    return new Map(groups.map(({ value, total }) => [value as ValueOf<T, F>, total]))
  }

  /** Finds the values of a field, for `among` in a filter. */
  valuesOf(field: Field<T>, filter: Filter<T>): Sql {
    const { from, values } = this.query(filter, true)
    return [`select ${this.column(field)} ${from}`, ...values]
  }

  /** Of a field that holds numbers. */
  sum(field: Field<T>, filter: Filter<T> = {}): number {
    const { from, values } = this.query(filter, true)
    return this.counted(`select coalesce(sum(${this.column(field)}), 0) as total ${from}`, values)[0].total
  }

  private counted(sql: string, values: unknown[]) {
    const key = JSON.stringify([sql, values])
    // Questions about thousands of people would fill the memory.
    if (key.length > 5000) return this.all<Total>(sql, ...values)
    const { totals } = this.known
    const known = totals.get(key)
    if (known) return known
    const found = this.all<Total>(sql, ...values)
    // What is counted in the middle of a change may be undone.
    if (!this.db.inTransaction) {
      if (totals.size >= 1000) totals.clear()
      totals.set(key, found)
    }
    return found
  }

  /** Of thousands of records the ids alone come ten times as fast. */
  ids({ first, ...filter }: Filter<T> = {}, { start, size } = { start: 0, size: -1 }): string[] {
    if (!first) return this.found(filter, { start, size })
    // One after the other: sorted by it, all would be looked at for each page.
    const [isFirst, ...values] = all(this.conditions(first))
    const ahead = this.found(filter, { start, size }, [isFirst, ...values])
    if (ahead.length === size) return ahead
    const before = start && !ahead.length ? this.count(filter, [isFirst, ...values]) : start
    const rest = { start: start - before, size: size < 0 ? size : size - ahead.length }
    return [...ahead, ...this.found(filter, rest, [`(${isFirst}) is not true`, ...values])]
  }

  private found(filter: Filter<T>, { start, size }: { start: number; size: number }, also?: Sql) {
    const way = filter.oldestFirst ? 'asc' : 'desc'
    const anyOf = also ? [] : this.anyOf(filter)
    if (anyOf.length) {
      // Each one's come in the order of time: merged, a page needs no look at the rest.
      const parts = anyOf.map(people => this.query({ ...filter, people }))
      const merged = parts.map(({ id, time, from }) => `select ${id} as id, ${time[0]} as time ${from}`)
      const sql = `${merged.join(' union ')} order by time ${way}, id ${way} limit ? offset ?`
      return this.all<Row>(sql, ...parts.flatMap(part => part.values), size, start).map(({ id }) => id)
    }
    const { id, from, time, values } = this.query(filter, undefined, also)
    const order = [
      ...Object.entries(filter.order ?? {}).map(
        ([field, way]) => `${this.column(field)} ${way === 'desc' ? 'desc' : 'asc'}`,
      ),
      ...time.map(column => `${column} ${way}`),
    ]
    const sql = `select ${id} as id ${from} order by ${order.join()} limit ? offset ?`
    return this.all<Row>(sql, ...values, size, start).map(({ id }) => id)
  }

  /** Some fields of thousands of records, as their list has them: reading the records whole takes ten times as long. */
  brief<F extends Field<Stored<T>>>(
    fields: F[],
    filter: Filter<T> = {},
    { start, size } = { start: 0, size: -1 },
  ) {
    const way = filter.oldestFirst ? 'asc' : 'desc'
    const { id, time, from, values } = this.query(filter, true)
    const columns = fields.map(field => `, ${this.column(field)} as ${quoted(field)}`).join('')
    return this.all<{ id: string } & Pick<Stored<T>, F & keyof Stored<T>>>(
      `select ${id} as id ${columns} ${from}
        order by ${time.map(column => `${column} ${way}`).join()} limit ? offset ?`,
      ...[...values, size, start],
    )
  }

  /** Whether these are changed in a moment. */
  areShort(ids: string[]) {
    const [{ size }] = this.all<{ size: number }>(
      'select coalesce(sum(octet_length(data)), 0) as size from records where id in (select value from json_each(?))',
      JSON.stringify(ids),
    )
    return size <= shortInAll
  }

  private select(filter: Filter<T>, place: { start: number; size: number }) {
    return this.named(this.ids(filter, place))
  }

  /** Those with these ids, in the same order. Long records come without what pages have less of. */
  named(ids: string[], { long, unlisted }: Shortened = { long: [], unlisted: [] }) {
    const cuts = long.map(field => `, '$.${field}', substr(data ->> '$.${field}', 1, ${beginning})`)
    const gone = unlisted.map(field => `, '$.${field}'`)
    const shorter = `json_remove(json_set(data${cuts.join('')})${gone.join('')})`
    const data =
      cuts.length || gone.length
        ? `case when octet_length(data) > ${longRecord} then ${shorter} else data end as data`
        : 'data'
    // In one query: asked for one by one, the people of a large company took 200 ms. The "+" keeps the search to the
    // ids: all 20,000 records of a kind took 8 ms.
    const rows = this.all<Row>(
      `select id, company, owner, created, ${data} from records
        where +kind = ? and id in (select value from json_each(?))`,
      this.kind,
      JSON.stringify(ids),
    )
    const records = new Map(rows.map(row => [row.id, read<T>(row)]))
    return ids.flatMap(id => records.get(id) ?? [])
  }

  /**
   * The ids of those with most of the words (in small letters) in their texts, then of the newest. It reads some texts
   * at a time: other requests get their turn in between.
   */
  async search(words: string[], filter: Filter<T>, most = 50) {
    if (!words.length) return []
    const ids = this.ids(filter)
    const count = words.map(() => '(instr(words, ?) > 0)').join(' + ')
    const counts = new Map<string, number>()
    for (let start = 0, size = 50; start < ids.length;) {
      await breathe(turn)
      const begin = performance.now()
      const rows = this.all<{ id: string; count: number }>(
        `select id, ${count} as count from ${this.textTable}
          where id in (select value from json_each(?)) and count > 0`,
        ...[...words, JSON.stringify(ids.slice(start, start + size))],
      )
      for (const { id, count } of rows) counts.set(id, count)
      start += size
      // As many as take one turn: some texts are a line, others a book.
      size = Math.ceil(Math.min(2 * size, (size * turn) / (performance.now() - begin)))
    }
    return ids
      .filter(id => counts.has(id))
      .sort((one, other) => counts.get(other)! - counts.get(one)!)
      .slice(0, most)
  }

  /** Of records that concern any of a few people: each of these. Some may concern several. */
  private anyOf({ people = [], order }: Filter<T>): Involved[] {
    const [involved, ...others] = [people].flat() as (Involved | undefined)[]
    const persons = new Set([involved?.person ?? []].flat())
    if (!involved || others.length || order || persons.size < 2 || persons.size > 50) return []
    return [...persons].map(person => ({ ...involved, person }))
  }

  /** The part of a query that says which records it is about, with their ids and their order in time. */
  private query(
    { company, owner, where = {}, any, order, people = [], except }: Filter<T>,
    hasFields = !!order,
    also?: Sql,
  ) {
    const conditions = [
      // One owner has fewer records than a company: the "+" keeps the search to the owner's.
      ...conditionsOn(typeof owner === 'string' ? '+list.company' : 'list.company', company),
      ...conditionsOn('list.owner', owner),
      ...this.conditions(where),
    ]
    if (also) conditions.push(also)
    if (any) conditions.push(either(any.map(each => all(this.conditions(each)))))

    const involved = [people].flat()
    // What someone is to records in one role is kept in the order of time: a page of it needs no look at the rest.
    const leader =
      involved.find(({ person, role }) => ![person, role].some(Array.isArray)) ??
      involved.find(({ person }) => !Array.isArray(person))
    const id = leader ? 'lead.record' : 'list.id'
    // To count what someone has to do, the table of people is enough.
    const isOfPeople = leader && !hasFields && !conditions.length
    if (leader) {
      if (!isOfPeople) conditions.push(['lead.record = list.id'])
      const isInSeveral = Array.isArray(leader.role)
      conditions.push(...this.involvement(isInSeveral ? { person: leader.person } : leader, 'lead.'))
      if (isInSeveral) {
        const [sql, ...values] = all(this.involvement(leader))
        const isSame = 'created = lead.created and record = lead.record'
        conditions.push([`exists (select 1 from involved_people where ${isSame} and ${sql})`, ...values])
      }
    }
    for (const other of involved.filter(each => each !== leader)) {
      const [sql, ...values] = all(this.involvement(other))
      conditions.push([`${id} in (select record from involved_people where ${sql})`, ...values])
    }
    if (except) conditions.push([`${id} not in (select value from json_each(?))`, JSON.stringify(except)])

    const [sql, ...values] = all(conditions)
    const tables = [leader && 'involved_people as lead', !isOfPeople && `${this.table} as list`]
    return {
      id,
      from: `from ${tables.filter(Boolean).join(' cross join ')} where ${sql}`,
      time: leader ? ['lead.created', 'lead.record'] : ['list.created', 'list.id'],
      values,
    }
  }

  private involvement = ({ person, role, state }: Involved, table = ''): Sql[] => [
    [`${table}kind = ?`, this.kind],
    ...conditionsOn(`${table}person`, person),
    ...conditionsOn(`${table}role`, role ?? ''),
    ...conditionsOn(`${table}state`, state),
  ]

  private conditions = (where: object) =>
    Object.entries(where).flatMap(([field, wanted]) => conditionsOn(this.column(field), wanted))

  private column(field: string) {
    if (Object.hasOwn(keptColumns, field)) return `list.${keptColumns[field as keyof Kept]}`
    if (!/^\w+$/.test(field)) throw new Error(`"${this.kind}" has no field ${field}`)
    // A field that was not declared makes a list slower, not wrong.
    if (!this.fields.includes(field))
      return `(select json_extract(data, '$.${field}') from records where id = list.id)`
    return `list.${quoted(columnOf(field))}`
  }

  private all<Found>(sql: string, ...values: unknown[]) {
    return this.statement(sql).all(values) as Found[]
  }

  private run(sql: string, ...values: unknown[]) {
    return this.statement(sql).run(values).changes
  }

  private statement(sql: string) {
    const known = this.statements.get(sql) ?? this.db.prepare(sql)
    this.statements.set(sql, known)
    return known
  }
}

/** Put together in place: spread into another object, thousands take ten times as long. */
const read = <T extends object>({ id, company, owner, created, data }: Row) =>
  Object.assign(JSON.parse(data) as object, {
    id,
    companyId: company,
    createId: owner,
    createdAt: created,
  }) as Stored<T>
