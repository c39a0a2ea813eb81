import Database from 'libsql'
import { expect, it } from 'vitest'
import { Agenda } from './agenda'

it('does a few entries before the thousands of others', async () => {
  const db = new Database(':memory:')
  // As earlier versions left it.
  db.exec(`create table agenda (kind text not null, subject text not null, at integer not null, primary key (kind, subject)) without rowid;
    create index agenda_by_time on agenda (at); insert into agenda values ('mail', 'earlier', 1)`)
  const agenda = new Agenda(db, () => 10)
  const done: string[] = []
  agenda.on('mail', subject => done.push(subject))
  agenda.forEach(
    'mail',
    Array.from({ length: 60 }, (_, index) => `${index}`),
  )
  agenda.forEach('mail', ['one', 'another'])
  await agenda.settle()
  expect(done.slice(0, 3)).toEqual(['earlier', 'another', 'one'])
  expect(done).toHaveLength(63)
})

it('does thousands of entries once each, and what follows behind them', async () => {
  const agenda = new Agenda(new Database(':memory:'), () => 10)
  const done: string[] = []
  agenda.on('each', subject => done.push(subject))
  agenda.on('after', subject => done.push(subject))
  const many = Array.from({ length: 5000 }, (_, index) => `${index}`)
  agenda.forEach('each', many, 9)
  agenda.afterwards('after', 'end')
  await agenda.settle()
  expect([...done].sort()).toEqual([...many, 'end'].sort())
  expect(done.at(-1)).toBe('end')
})
