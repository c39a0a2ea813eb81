import Database from 'libsql'
import { expect, it, vi } from 'vitest'
import { JobQueue } from './jobQueue'

it('runs a few jobs before many others', async () => {
  const db = new Database(':memory:')
  // The table of an older database.
  db.exec(`create table agenda (kind text not null, subject text not null, at integer not null, primary key (kind, subject)) without rowid;
    create index agenda_by_time on agenda (at); insert into agenda values ('mail', 'earlier', 1)`)
  const jobQueue = new JobQueue(db, () => 10)
  const done: string[] = []
  jobQueue.on('mail', subject => done.push(subject))
  jobQueue.enqueueAll(
    'mail',
    Array.from({ length: 60 }, (_, index) => `${index}`),
  )
  jobQueue.enqueueAll('mail', ['one', 'another'])
  await jobQueue.settle()
  expect(done.slice(0, 3)).toEqual(['earlier', 'another', 'one'])
  expect(done).toHaveLength(63)
})

it('runs thousands of jobs once each, and those of `enqueueLast` after them', async () => {
  const jobQueue = new JobQueue(new Database(':memory:'), () => 10)
  const done: string[] = []
  jobQueue.on('each', subject => done.push(subject))
  jobQueue.on('after', subject => done.push(subject))
  const many = Array.from({ length: 5000 }, (_, index) => `${index}`)
  jobQueue.enqueueAll('each', many, 9)
  jobQueue.enqueueLast('after', 'end')
  await jobQueue.settle()
  expect([...done].sort()).toEqual([...many, 'end'].sort())
  expect(done.at(-1)).toBe('end')
})

it('runs jobs again that failed because the disk was full', () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const db = new Database(':memory:')
  const jobQueue = new JobQueue(db, () => 10)
  db.exec('create table done (subject text)')
  jobQueue.on('each', subject => db.prepare('insert into done values (?)').run(subject.padEnd(100_000)))
  jobQueue.schedule('each', 'one', 1)
  db.exec('pragma max_page_count = 1')
  jobQueue.run()
  db.exec('pragma max_page_count = 1000')
  vi.advanceTimersByTime(60_000)
  expect(db.prepare('select count(*) as total from done').get()).toMatchObject({ total: 1 })
  vi.useRealTimers()
})
