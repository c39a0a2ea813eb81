import Database from 'libsql'
import { expect, it } from 'vitest'
import { JobQueue } from './jobQueue'
import { indexingJob } from './peopleIndex'
import { runIndexingJob, Records } from './records'

interface Party {
  guests: string[]
  came: string[]
}

const partiesIn = (db: Database.Database) =>
  new Records<Party>(db, 'party', {
    people: ({ createId, guests, came }) => [
      { person: createId, role: 'host' },
      ...guests.map(person => ({ person, role: 'guest', state: came.includes(person) ? 1 : 0 })),
    ],
  })

it('lists the latest version of a record for thousands of people, for some of them only after a job', async () => {
  const db = new Database(':memory:')
  const parties = partiesIn(db)
  const guests = Array.from({ length: 3000 }, (_, index) => `guest ${index}`)
  const { id } = parties.insert({ guests, came: [] }, { companyId: 'A', ownerId: 'ann' })
  const count = (person: string, state?: number) =>
    parties.count({ people: { person, role: 'guest', state } })
  expect(parties.count({ people: { person: 'ann' } })).toBe(1)
  expect([count('guest 0'), count('guest 2998')]).toEqual([1, 0])

  // The record is changed before the remaining entries are written.
  parties.change(id, { guests: guests.slice(1, -1), came: ['guest 2998'] })
  expect(count('guest 2997')).toBe(0)
  const jobQueue = new JobQueue(db, Date.now)
  jobQueue.on(indexingJob, job => runIndexingJob(db, job))
  await jobQueue.settle()
  expect(['guest 0', 'guest 1', 'guest 2998', 'guest 2999'].map(person => count(person))).toEqual([
    0, 1, 1, 0,
  ])
  expect([count('guest 2998', 1), count('guest 2997', 1)]).toEqual([1, 0])

  parties.remove(id)
  await jobQueue.settle()
  expect(db.prepare('select * from involved_people').all()).toEqual([])
})

it('leaves all entries of a record with very many people to a job', async () => {
  const db = new Database(':memory:')
  const parties = partiesIn(db)
  const jobQueue = new JobQueue(db, Date.now)
  jobQueue.on(indexingJob, job => runIndexingJob(db, job))
  const guests = Array.from({ length: 3000 }, (_, index) => `guest ${index} ${'x'.repeat(60)}`)
  const { id } = parties.insert({ guests, came: [] }, { companyId: 'A', ownerId: 'ann' })
  const count = (person: string, state?: number) =>
    parties.count({ people: { person, role: 'guest', state } })
  expect(count(guests[0])).toBe(0)
  await jobQueue.settle()
  expect([guests[0], guests[2999]].map(guest => count(guest, 0))).toEqual([1, 1])

  // The first entries of a record are written before the remaining ones of other records.
  for (const ownerId of ['eve', 'joe']) {
    const party = parties.insert({ guests, came: [] }, { companyId: 'A', ownerId })
    jobQueue.run()
    await new Promise(setImmediate)
    expect(parties.count({ people: { person: ownerId } })).toBe(1)
    parties.remove(party.id)
  }

  parties.change(id, { guests: [...guests.slice(1), 'bob'], came: [guests[7], guests[2000]] })
  await jobQueue.settle()
  expect([guests[0], guests[1], 'bob'].map(guest => count(guest, 0))).toEqual([0, 1, 1])
  expect([guests[7], guests[2000]].map(guest => count(guest, 1))).toEqual([1, 1])

  parties.change(id, { came: [] })
  parties.remove(id)
  await jobQueue.settle()
  expect(db.prepare('select * from involved_people').all()).toEqual([])
})

it('removes people index entries that an older server has written', () => {
  const db = new Database(':memory:')
  db.exec(`create table involved_people (person text, kind text, role text, created integer, record text, state,
      primary key (kind, person, role, created, record)) without rowid;
    create index people_of_record on involved_people (record);
    insert into involved_people values ('bob', 'party', '', 5, '1', ''), ('bob', 'party', 'guest', 5, '1', 0);
    create table records (id text primary key, kind text, company text, owner text, created integer, data text);
    insert into records values ('1', 'party', 'A', 'ann', 5, '{"guests":["bob"],"came":[]}')`)
  const parties = partiesIn(db)
  expect(parties.count({ people: { person: 'bob' } })).toBe(1)
  parties.change('1', { guests: [] })
  expect(parties.count({ people: { person: 'bob' } })).toBe(0)
})

it('lists a record for a person with the same role twice until both are gone', () => {
  const parties = partiesIn(new Database(':memory:'))
  const { id } = parties.insert(
    { guests: ['bob', 'joe', 'bob'], came: [] },
    { companyId: 'A', ownerId: 'ann' },
  )
  const countAfter = (guests: string[]) => {
    parties.change(id, { guests })
    return parties.count({ people: { person: 'bob', role: 'guest' } })
  }
  expect([countAfter(['bob', 'joe']), countAfter(['joe'])]).toEqual([1, 0])
})
