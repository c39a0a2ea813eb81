import { randomInt } from 'node:crypto'
import type Database from 'libsql'
import { openAgenda, turns } from './agenda'

/** Someone who has something to do with a record. */
export interface Involvement {
  /** The `userId`. */
  person: string
  /** What they are to it: "approver", "copy" … */
  role: string
  /** How far they are with it. */
  state?: string | number
}

type Entry = [person: string, role: string, state: string | number]
/** What some people have alike, as it is stored: each role with its state behind it. Earlier versions had one person. */
type Packed = [people: string | string[], ...rolesAndStates: (string | number)[]]
/** Whose lists are meant: what the table knows of each entry beside its person and role. */
type Place = [kind: string, record: string, place: number]

/** What a record has in the lists of people, as it was last saved. */
interface Kept {
  place: number
  /** A number for each time that it is saved. */
  version: number
  entries: string
}

/** What lists of people read, and beside it what each record has there: an index would take twice as long. */
const tables = `create table if not exists involved_people (
  person text not null, kind text not null, role text not null, created integer not null, record text not null, state,
  primary key (kind, person, role, created, record)
) without rowid;
create table if not exists people_of_records (
  record text primary key, place integer not null, version integer not null, entries text not null
)`

/** The kind of the agenda's entries with what is left to write. */
export const leftToList = 'people to list'
/** Entries that are written in one turn. */
const portion = 500

const keyOf = ([person, role]: Entry) => `${role} ${person}`

function entriesOf(people: Involvement[]) {
  const entries: Entry[] = []
  const listed = new Set<string>()
  for (const { person, role, state = '' } of people) {
    if (role) entries.push([person, role, state])
    // An entry without a role lists the record once for each person, however many roles they have in it.
    if (!listed.has(person)) entries.push([person, '', ''])
    listed.add(person)
  }
  return entries
}

/** Thousands who follow each other with the same roles take no more room than their ids. */
function pack(entries: Entry[]) {
  const packed: [people: string[], ...rolesAndStates: (string | number)[]][] = []
  for (let start = 0, end = 0; start < entries.length; start = end) {
    const [person] = entries[start]
    const rolesAndStates: (string | number)[] = []
    for (; entries[end]?.[0] === person; end++) rolesAndStates.push(entries[end][1], entries[end][2])
    const last = packed.at(-1)
    const isAlike =
      last?.length === rolesAndStates.length + 1 &&
      rolesAndStates.every((value, index) => value === last[index + 1])
    if (isAlike) last[0].push(person)
    else packed.push([[person], ...rolesAndStates])
  }
  return packed
}

function unpack(packed: Packed[]) {
  const entries: Entry[] = []
  for (const [people, ...rest] of packed)
    for (const person of [people].flat())
      for (let index = 0; index < rest.length; index += 2)
        entries.push([person, rest[index] as string, rest[index + 1]])
  return entries
}

/** So far ahead two lists are compared to find where they go on alike. */
const steps = Array.from({ length: 12 }, (_, index) => index + 1)

/** What is alike in two lists of thousands, which is nearly all, is not looked at closely. */
function difference(known: Entry[], wanted: Entry[]) {
  const isSame = (one?: Entry, other?: Entry) =>
    !!one && !!other && one[0] === other[0] && one[1] === other[1] && one[2] === other[2]
  const former: Entry[] = []
  const later: Entry[] = []
  for (let from = 0, to = 0; from < known.length || to < wanted.length;) {
    if (isSame(known[from], wanted[to])) {
      from++
      to++
      continue
    }
    const gone = steps.find(step => isSame(known[from + step], wanted[to]))
    const added = gone ? 0 : steps.find(step => isSame(known[from], wanted[to + step]))
    former.push(...known.slice(from, (from += gone ?? (added ? 0 : 1))))
    later.push(...wanted.slice(to, (to += added ?? 1)))
  }
  const states = new Map(former.map(entry => [keyOf(entry), entry[2]]))
  const changed = later.filter(entry => states.get(keyOf(entry)) !== entry[2])
  // Someone may have a role twice.
  const people = new Set(former.map(([person]) => person))
  const staying = new Set(wanted.filter(([person]) => people.has(person)).map(keyOf))
  return { changed, gone: former.filter(entry => !staying.has(keyOf(entry))) }
}

/**
 * Who has what to do with which records. Of thousands the first are listed with the change of their record, and the
 * others between the requests that follow.
 */
export class PeopleLists {
  private readonly kept
  private readonly versionOf
  private readonly keep
  private readonly forget
  private readonly enter
  private readonly strike
  private readonly leave

  constructor(db: Database.Database) {
    db.exec(tables)
    openAgenda(db)
    // Earlier versions had an index in place of the second table.
    if (db.prepare("select 1 from sqlite_master where name = 'people_of_record'").get())
      db.exec(`insert or replace into people_of_records
          select record, max(created), 0, json_group_array(json_array(person, role, state))
            from involved_people group by record;
        drop index people_of_record`)
    this.kept = db.prepare('select place, version, entries from people_of_records where record = ?')
    this.versionOf = db.prepare('select version from people_of_records where record = ?')
    this.forget = db.prepare('delete from people_of_records where record = ?')
    this.keep = db.prepare('insert or replace into people_of_records values (?, ?, ?, ?)')
    this.enter =
      db.prepare(`insert or replace into involved_people (kind, record, created, person, role, state)
      select ?, ?, ?, value ->> 0, value ->> 1, value ->> 2 from json_each(?)`)
    this.strike = db.prepare(
      'delete from involved_people where kind = ? and record = ? and created = ? and person = ? and role = ?',
    )
    this.leave = db.prepare(`insert or replace into agenda values (?, ?, ?, ${turns.ofMany})`)
  }

  private read = (record: string) =>
    (this.kept.get([record]) as Kept | undefined) ?? { place: 0, version: 0, entries: '[]' }

  /** A record for thousands is listed behind the request that saves it: with it, that would take too long. */
  leaveWhole(kind: string, record: string) {
    // Before what is left of others: whoever has saved it looks for it at once.
    this.leave.run([leftToList, JSON.stringify({ name: kind, record }), -1])
  }

  /** Lists a record at its place for these people, and for nobody else. */
  save(kind: string, record: string, place: number, people: Involvement[]) {
    const wanted = entriesOf(people)
    const entries = JSON.stringify(pack(wanted))
    const before = this.read(record)
    if (before.entries === entries && before.place === place) return
    const version = randomInt(2 ** 47)
    this.keep.run([record, place, version, entries])

    const known = unpack(JSON.parse(before.entries))
    const { gone, changed } =
      before.place === place ? difference(known, wanted) : { gone: known, changed: wanted }
    this.update([kind, record, before.place], version, gone, false)
    this.update([kind, record, place], version, changed, true)
  }

  /** A record that was removed is on nobody's list. */
  remove(kind: string, record: string) {
    const { place, entries } = this.read(record)
    this.forget.run([record])
    this.update([kind, record, place], 0, unpack(JSON.parse(entries)), false)
  }

  /** Writes entries, or takes them away. What is more than a portion comes later. */
  private update(at: Place, version: number, entries: Entry[], isWanted: boolean) {
    this.write(at, entries.slice(0, portion), isWanted)
    for (let start = portion; start < entries.length; start += portion) {
      const left = [at, version, pack(entries.slice(start, start + portion)), isWanted]
      this.leave.run([leftToList, JSON.stringify(left), 0])
    }
  }

  private write(at: Place, entries: Entry[], isWanted: boolean) {
    if (!isWanted) for (const [person, role] of entries) this.strike.run([...at, person, role])
    else if (entries.length) this.enter.run([...at, JSON.stringify(entries)])
  }

  /**
   * Writes what was left, and gives the kind of its record. When that was saved since, what it says now counts. Of a
   * whole record its kind knows the people: then its id comes too.
   */
  goOn = (left: string): { name: string; record?: string } => {
    const given = JSON.parse(left) as [Place, number, Packed[], boolean] | { name: string; record: string }
    if (!Array.isArray(given)) return given
    const [at, version, packed, isWanted] = given
    const [kind, record, place] = at
    const entries = unpack(packed)
    const saved = this.versionOf.get([record]) as Pick<Kept, 'version'> | undefined
    if (saved?.version === version) {
      this.write(at, entries, isWanted)
      return { name: kind }
    }
    const now = this.read(record)
    const list = now.place === place ? unpack(JSON.parse(now.entries)) : []
    const wanted = new Set(list.map(keyOf))
    const keys = new Set(entries.map(keyOf))
    this.write(
      at,
      list.filter(entry => keys.has(keyOf(entry))),
      true,
    )
    this.write(
      at,
      entries.filter(entry => !wanted.has(keyOf(entry))),
      false,
    )
    return { name: kind }
  }
}
