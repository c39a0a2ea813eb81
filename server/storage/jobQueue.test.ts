import Database from 'libsql'
import { expect, it } from 'vitest'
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
