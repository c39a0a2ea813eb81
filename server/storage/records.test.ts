import Database from 'libsql'
import { expect, it } from 'vitest'
import { newId, Records, limitRecordLength, type Filter } from './records'

interface Visit {
  place: string
  day?: string
  note?: string
  kilometres: number
  done?: boolean
  visitors: { userId: string; state: number }[]
}

const visitsIn = (db: Database.Database) =>
  new Records<Visit>(db, 'visit', {
    fields: ['place', 'day', 'kilometres', 'done'],
    people: ({ createId, visitors }) => [
      { person: createId, role: 'planner' },
      ...visitors.map(({ userId, state }) => ({ person: userId, role: 'visitor', state })),
    ],
    searchTexts: ({ place, note = '' }) => [place, note],
  })

const visits = visitsIn(new Database(':memory:'))
const add = (place: string, ownerId: string, more: Partial<Visit> = {}, companyId = 'A') =>
  visits.insert({ place, kilometres: 5, visitors: [], ...more }, { companyId, ownerId })
const port = add('Port', 'ann', { day: '2025-03-01', note: 'Later', visitors: [{ userId: 'bob', state: 1 }] })
add('Airport', 'bob', { day: '2025-03-03', kilometres: 30, done: true })
add('100% Tea_House', 'ann', { kilometres: 1, visitors: [{ userId: 'bob', state: 2 }] })
add('Port', 'eve', { visitors: [{ userId: 'bob', state: 1 }] }, 'B')

it.each<[string, Filter<Visit>, string[]]>([
  ['the newest first', {}, ['100% Tea_House', 'Airport', 'Port']],
  ['the oldest first', { isOldestFirst: true }, ['Port', 'Airport', '100% Tea_House']],
  ['a value', { where: { place: 'Port' } }, ['Port']],
  ['one of several', { where: { place: ['Port', 'Airport'] } }, ['Airport', 'Port']],
  ['none of none', { where: { place: [] } }, []],
  ['a keyword', { where: { place: { contains: ' PORT ' } } }, ['Airport', 'Port']],
  ['signs as they are', { where: { place: { contains: '%' } } }, ['100% Tea_House']],
  ['one letter is no other', { where: { place: { contains: 'r_o' } } }, []],
  ['no keyword', { where: { place: { contains: '' } } }, ['100% Tea_House', 'Airport', 'Port']],
  [
    'a range with its ends',
    { where: { day: { from: '2025-03-01', to: '2025-03-03' } } },
    ['Airport', 'Port'],
  ],
  ['before a day', { where: { day: { from: '', before: '2025-03-03' } } }, ['Port']],
  [
    'a field that was not declared',
    { where: { note: { contains: 'late' } }, order: { note: 'asc' } },
    ['Port'],
  ],
  ['what was never said', { where: { day: null } }, ['100% Tea_House']],
  ['what is not so', { where: { done: false } }, ['100% Tea_House', 'Port']],
  ['what is so', { where: { done: true } }, ['Airport']],
  ['no condition', { where: { day: undefined, done: undefined } }, ['100% Tea_House', 'Airport', 'Port']],
  ['either', { any: [{ place: 'Port' }, { kilometres: { to: 1 } }] }, ['100% Tea_House', 'Port']],
  [
    'some before all others',
    { first: { place: ['Port', 'Airport'], kilometres: 5 } },
    ['Port', '100% Tea_House', 'Airport'],
  ],
  [
    'by several fields',
    { order: { done: 'desc', kilometres: 'asc' } },
    ['Airport', '100% Tea_House', 'Port'],
  ],
  ['one owner', { ownerId: 'ann' }, ['100% Tea_House', 'Port']],
  ['several owners', { ownerId: ['ann', 'bob'] }, ['100% Tea_House', 'Airport', 'Port']],
  ['what someone does', { people: { person: 'bob', role: 'visitor' } }, ['100% Tea_House', 'Port']],
  ['what waits for someone', { people: { person: 'bob', role: 'visitor', state: 1 } }, ['Port']],
  ['all that concerns someone', { people: { person: 'bob' } }, ['100% Tea_House', 'Airport', 'Port']],
  [
    'what concerns any of several, each once',
    { people: { person: ['ann', 'bob', 'eve'] } },
    ['100% Tea_House', 'Airport', 'Port'],
  ],
  ['all but some', { people: { person: 'bob' }, exceptIds: [port.id] }, ['100% Tea_House', 'Airport']],
  [
    'what one does for another',
    {
      people: [
        { person: 'bob', role: 'visitor' },
        { person: ['ann', 'eve'], role: 'planner' },
      ],
      order: { kilometres: 'desc' },
    },
    ['Port', '100% Tea_House'],
  ],
])('lists %s', (_, filter, places) => {
  const inCompany = { companyId: 'A', ...filter }
  expect(visits.list(inCompany).map(({ place }) => place)).toEqual(places)
  expect(visits.count(inCompany)).toBe(places.length)
  expect(visits.page({ pageNum: 2, pageSize: 1 }, inCompany)).toMatchObject({
    list: places.slice(1, 2).map(place => ({ place })),
    total: places.length,
  })
})

it('keeps lists and totals up to date', () => {
  const { id } = add('Mill', 'ann', { visitors: [{ userId: 'joe', state: 1 }] })
  const ofJoe = { people: { person: 'joe', role: 'visitor', state: 1 } }
  expect([visits.count({ where: { place: 'Mill' } }), visits.count(ofJoe)]).toEqual([1, 1])
  visits.change(id, { place: 'Farm', visitors: [{ userId: 'joe', state: 2 }] })
  expect([visits.count({ where: { place: 'Mill' } }), visits.count(ofJoe)]).toEqual([0, 0])
  expect(visits.countBy('place', { companyId: 'A' }).get('Farm')).toBe(1)
  visits.remove(id)
  expect(visits.find({ people: { person: 'joe' } })).toBeUndefined()
})

it('counts again after a change of other records on which the filter depends', () => {
  const db = new Database(':memory:')
  const visits = visitsIn(db)
  const tours = new Records<{ place: string }>(db, 'tour', { fields: ['place'] })
  visits.insert({ place: 'Port', kilometres: 1, visitors: [] }, { companyId: 'A' })
  const count = () => visits.count({ where: { place: { among: [tours.valuesOf('place', {})] } } })
  expect(count()).toBe(0)
  tours.insert({ place: 'Port' }, { companyId: 'A' })
  expect(count()).toBe(1)
})

it('lists and finds records of an older database by new fields, people and texts', async () => {
  const db = new Database(':memory:')
  db.exec(`create table records (id text primary key, kind text not null, company text not null, owner text not null,
      created integer not null, data text not null);
    insert into records values ('1', 'visit', 'A', 'ann', 1, '{"place":"Port","visitors":[{"userId":"bob"}]}')`)
  const visits = visitsIn(db)
  expect(visits.find({ where: { place: 'Port' }, people: { person: 'bob' } })?.id).toBe('1')
  expect(await visits.search(['port'], {})).toHaveLength(1)
})

it('finds records by their words, also old ones, but only those that match the filter', async () => {
  const visits = visitsIn(new Database(':memory:'))
  const add = (place: string, companyId: string, note?: string) =>
    visits.insert({ place, note, kilometres: 1, visitors: [] }, { companyId })
  add('Old École', 'A', 'By the harbour')
  const { id } = add('Harbour', 'A')
  add('Harbour of others', 'B')
  for (let index = 0; index < 1200; index++) add('Mill', 'A')

  const found = async (...words: string[]) =>
    visits.getMany(await visits.search(words, { companyId: 'A' })).map(({ place }) => place)
  expect(await found('harbour', 'école')).toEqual(['Old École', 'Harbour'])
  visits.change(id, { place: 'Farm' })
  expect(await found('harbour')).toEqual(['Old École'])
  expect(await found('mill')).toHaveLength(50)
  expect(await found()).toEqual([])
})

it('searches 20,000 records by person and another field quickly', async () => {
  const db = new Database(':memory:')
  const visits = visitsIn(db)
  db.transaction(() => {
    for (let index = 0; index < 20_000; index++)
      visits.insert(
        { place: `Place ${index}`, kilometres: 1, done: true, visitors: [{ userId: 'bob', state: 1 }] },
        { companyId: 'A' },
      )
  })()
  const start = performance.now()
  const found = await visits.search(['place 7'], { people: { person: 'bob' }, where: { done: true } })
  expect(found).toHaveLength(50)
  // This search once took a minute and a half.
  expect(performance.now() - start).toBeLessThan(10_000)
})

it('creates rising ids with a random part', () => {
  const ids = Array.from({ length: 1000 }, newId)
  expect([...ids].sort()).toEqual(ids)
  expect(new Set(ids.map(id => id.slice(18))).size).toBe(ids.length)
  for (const id of ids) expect(id).toMatch(/^\d{38}$/)
})

it('reads a page of 20,000 records as fast as one of 200', () => {
  const db = new Database(':memory:')
  const visits = visitsIn(db)
  const sizes = { small: 200, large: 20_000 }
  db.transaction(() => {
    for (const [companyId, count] of Object.entries(sizes))
      for (let index = 0; index < count; index++) {
        const visitors = [{ userId: `bob of ${companyId}`, state: index % 3 }]
        const visit = { place: `Place ${index}`, kilometres: index, done: index % 2 > 0, visitors }
        visits.insert(visit, { companyId, ownerId: `ann of ${companyId}` })
      }
  })()

  const timeOf = (filter: Filter<Visit>) => {
    const start = performance.now()
    visits.page({ pageNum: 2 }, filter)
    return performance.now() - start
  }
  const filters: ((company: string) => Filter<Visit>)[] = [
    companyId => ({ companyId }),
    companyId => ({ companyId, where: { done: true } }),
    companyId => ({ companyId, people: { person: `bob of ${companyId}` } }),
    companyId => ({ companyId, ownerId: `ann of ${companyId}`, where: { done: true } }),
    companyId => ({
      companyId,
      where: { done: false },
      people: { person: `bob of ${companyId}`, role: 'visitor' },
    }),
  ]
  for (const filter of filters) {
    // Measures both in turns and compares the fastest times, since a busy machine slows down both.
    const rounds = Array.from({ length: 500 }, () => [timeOf(filter('small')), timeOf(filter('large'))])
    const [small, large] = [0, 1].map(which => Math.min(...rounds.map(times => times[which])))
    expect(large / small, String(filter)).toBeLessThan(1.5)
    expect(visits.count(filter('large'))).toBe(100 * visits.count(filter('small')))
  }
})

it('shortens long texts on a page, but not in the record', () => {
  const notes = new Records<{ text: string; done?: boolean }>(new Database(':memory:'), 'note', {
    shortenedFields: ['text'],
  })
  const text = '长'.repeat(100_000)
  const { id } = notes.insert({ text }, { companyId: 'c' })
  notes.insert({ text: '短' }, { companyId: 'c' })
  expect(notes.page({}).list.map(note => note.text)).toEqual(['短', text.slice(0, 1000)])
  expect(notes.change(id, { done: true })).toMatchObject({ text, done: true })
})

it('leaves `omittedFields` of long records out of a page, and refuses records that are too long', () => {
  const notes = new Records<{ text: string; files: string }>(new Database(':memory:'), 'filed note', {
    omittedFields: ['files'],
  })
  const origin = { companyId: 'A' }
  const { id } = notes.insert({ text: 'a', files: 'x'.repeat(30_000) }, origin)
  expect(notes.page({}).list[0].files).toBeUndefined()
  expect(notes.get(id)!.files).toHaveLength(30_000)

  const files = 'x'.repeat(700_000)
  expect(() => limitRecordLength(() => notes.insert({ text: 'a', files }, origin))).toThrow('内容过长')
  expect(() => limitRecordLength(() => notes.change(id, { files }))).toThrow('内容过长')
  // The server itself may store longer records, and users can still change these.
  const earlier = notes.insert({ text: 'a', files }, origin).id
  expect(limitRecordLength(() => notes.change(earlier, { text: 'done' }))).toMatchObject({ text: 'done' })
})
