import { randomInt } from 'node:crypto'
import type Database from 'libsql'
import { createJobTable, priorities } from './jobQueue'

/** A person's role in a record. */
export interface Involvement {
  /** A `userId`, or the id of a group such as a department. */
  person: string
  /** For example "approver" or "copy". */
  role: string
  /** The person's progress in that role. */
  state?: string | number
}

type Entry = [person: string, role: string, state: string | number]
/**
 * People with the same roles, as stored: each role is followed by its state. In older databases, `people` is one id.
 */
type Packed = [people: string | string[], ...rolesAndStates: (string | number)[]]
/** An entry's key without the person and the role. `place` is the sort key of the record. */
type IndexKey = [kind: string, record: string, place: number]

/** The people of a record, as last saved. */
interface IndexedRecord {
  place: number
  /** A random number that changes together with `place` or `entries`. */
  version: number
  entries: string
}

/**
 * Lists read `involved_people`. `people_of_records` finds the entries of a record: a second index would make saving
 * slower.
 */
const tables = `create table if not exists involved_people (
  person text not null, kind text not null, role text not null, created integer not null, record text not null, state,
  primary key (kind, person, role, created, record)
) without rowid;
create table if not exists people_of_records (
  record text primary key, place integer not null, version integer not null, entries text not null
)`

/** Kind of the jobs that write index entries for which a request has no time. */
export const indexingJob = 'people to list'
const batchSize = 500

const keyOf = ([person, role]: Entry) => `${role} ${person}`

function entriesOf(people: Involvement[]) {
  const entries: Entry[] = []
  const listedIds = new Set<string>()
  for (const { person, role, state = '' } of people) {
    if (role) entries.push([person, role, state])
    // An additional entry without a role lists the record once for each person, however many roles that person has.
    if (!listedIds.has(person)) entries.push([person, '', ''])
    listedIds.add(person)
  }
  return entries
}

/** Consecutive people with the same roles are stored as one list of ids, since there may be thousands. */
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

/** How many entries `difference` looks ahead for the next one that is in both lists. */
const offsets = Array.from({ length: 12 }, (_, index) => index + 1)

/**
 * Returns the entries to write (`changed`) and those to delete (`gone`). Fast for lists of thousands that are nearly
 * equal.
 */
function difference(oldList: Entry[], newList: Entry[]) {
  const isSame = (one?: Entry, other?: Entry) =>
    !!one && !!other && one[0] === other[0] && one[1] === other[1] && one[2] === other[2]
  const removedEntries: Entry[] = []
  const addedEntries: Entry[] = []
  for (let oldIndex = 0, newIndex = 0; oldIndex < oldList.length || newIndex < newList.length;) {
    if (isSame(oldList[oldIndex], newList[newIndex])) {
      oldIndex++
      newIndex++
      continue
    }
    const removedCount = offsets.find(offset => isSame(oldList[oldIndex + offset], newList[newIndex]))
    const addedCount = removedCount
      ? 0
      : offsets.find(offset => isSame(oldList[oldIndex], newList[newIndex + offset]))
    removedEntries.push(...oldList.slice(oldIndex, (oldIndex += removedCount ?? (addedCount ? 0 : 1))))
    addedEntries.push(...newList.slice(newIndex, (newIndex += addedCount ?? 1)))
  }
  const states = new Map(removedEntries.map(entry => [keyOf(entry), entry[2]]))
  const changed = addedEntries.filter(entry => states.get(keyOf(entry)) !== entry[2])
  // A person may have the same role twice, and keeps it until both are gone.
  const people = new Set(removedEntries.map(([person]) => person))
  const remainingKeys = new Set(newList.filter(([person]) => people.has(person)).map(keyOf))
  return { changed, gone: removedEntries.filter(entry => !remainingKeys.has(keyOf(entry))) }
}

/** Index of the people of all records. Up to 500 entries are written with the record, the others by jobs. */
export class PeopleIndex {
  private readonly selectRecord
  private readonly selectVersion
  private readonly saveRecord
  private readonly deleteRecord
  private readonly insertEntries
  private readonly deleteEntry
  private readonly enqueue

  constructor(db: Database.Database) {
    db.exec(tables)
    createJobTable(db)
    // Older databases have an index instead of `people_of_records`.
    if (db.prepare("select 1 from sqlite_master where name = 'people_of_record'").get())
      db.exec(`insert or replace into people_of_records
          select record, max(created), 0, json_group_array(json_array(person, role, state))
            from involved_people group by record;
        drop index people_of_record`)
    this.selectRecord = db.prepare('select place, version, entries from people_of_records where record = ?')
    this.selectVersion = db.prepare('select version from people_of_records where record = ?')
    this.deleteRecord = db.prepare('delete from people_of_records where record = ?')
    this.saveRecord = db.prepare('insert or replace into people_of_records values (?, ?, ?, ?)')
    this.insertEntries =
      db.prepare(`insert or replace into involved_people (kind, record, created, person, role, state)
      select ?, ?, ?, value ->> 0, value ->> 1, value ->> 2 from json_each(?)`)
    this.deleteEntry = db.prepare(
      'delete from involved_people where kind = ? and record = ? and created = ? and person = ? and role = ?',
    )
    this.enqueue = db.prepare(`insert or replace into agenda values (?, ?, ?, ${priorities.bulk})`)
  }

  private read = (recordId: string) =>
    (this.selectRecord.get([recordId]) as IndexedRecord | undefined) ?? {
      place: 0,
      version: 0,
      entries: '[]',
    }

  /** Leaves all entries of a record to a job. With thousands of people, writing them takes too long for a request. */
  saveLater(kind: string, recordId: string) {
    // With the time -1, the job runs before those of other records: the user looks for this record at once.
    this.enqueue.run([indexingJob, JSON.stringify({ name: kind, record: recordId }), -1])
  }

  /** Stores which people a record involves, in place of those who were stored before. */
  save(kind: string, recordId: string, sortKey: number, people: Involvement[]) {
    const newEntries = entriesOf(people)
    const entries = JSON.stringify(pack(newEntries))
    const saved = this.read(recordId)
    if (saved.entries === entries && saved.place === sortKey) return
    const version = randomInt(2 ** 47)
    this.saveRecord.run([recordId, sortKey, version, entries])

    const oldEntries = unpack(JSON.parse(saved.entries))
    const { gone, changed } =
      saved.place === sortKey ? difference(oldEntries, newEntries) : { gone: oldEntries, changed: newEntries }
    this.update([kind, recordId, saved.place], version, gone, false)
    this.update([kind, recordId, sortKey], version, changed, true)
  }

  remove(kind: string, recordId: string) {
    const { place, entries } = this.read(recordId)
    this.deleteRecord.run([recordId])
    this.update([kind, recordId, place], 0, unpack(JSON.parse(entries)), false)
  }

  /** Writes or deletes entries: the first batch now, the others by jobs. */
  private update(key: IndexKey, version: number, entries: Entry[], isWanted: boolean) {
    this.write(key, entries.slice(0, batchSize), isWanted)
    for (let start = batchSize; start < entries.length; start += batchSize) {
      const job = [key, version, pack(entries.slice(start, start + batchSize)), isWanted]
      this.enqueue.run([indexingJob, JSON.stringify(job), 0])
    }
  }

  private write(key: IndexKey, entries: Entry[], isWanted: boolean) {
    if (!isWanted) for (const [person, role] of entries) this.deleteEntry.run([...key, person, role])
    else if (entries.length) this.insertEntries.run([...key, JSON.stringify(entries)])
  }

  /**
   * Runs an indexing job. If the record was saved again since, the entries of the last save are written. Returns the
   * kind of the record and, for jobs of `saveLater`, also its id: the caller then has to index its people.
   */
  runJob = (job: string): { name: string; record?: string } => {
    const parsedJob = JSON.parse(job) as
      [IndexKey, number, Packed[], boolean] | { name: string; record: string }
    if (!Array.isArray(parsedJob)) return parsedJob
    const [indexKey, version, packed, isWanted] = parsedJob
    const [kind, record, place] = indexKey
    const entries = unpack(packed)
    const saved = this.selectVersion.get([record]) as Pick<IndexedRecord, 'version'> | undefined
    if (saved?.version === version) {
      this.write(indexKey, entries, isWanted)
      return { name: kind }
    }
    const current = this.read(record)
    const currentEntries = current.place === place ? unpack(JSON.parse(current.entries)) : []
    const currentKeys = new Set(currentEntries.map(keyOf))
    const jobKeys = new Set(entries.map(keyOf))
    this.write(
      indexKey,
      currentEntries.filter(entry => jobKeys.has(keyOf(entry))),
      true,
    )
    this.write(
      indexKey,
      entries.filter(entry => !currentKeys.has(keyOf(entry))),
      false,
    )
    return { name: kind }
  }
}
