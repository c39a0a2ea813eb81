import Database from 'libsql'
import { expect, it } from 'vitest'
import { Agenda } from './agenda'

it('does thousands of entries once each, and later ones behind them', async () => {
  const agenda = new Agenda(new Database(':memory:'), () => 10)
  const done: string[] = []
  agenda.on('each', subject => done.push(subject))
  agenda.on('after', subject => done.push(subject))
  const many = Array.from({ length: 5000 }, (_, index) => `${index}`)
  agenda.forEach('each', many, 9)
  agenda.set('after', 'end', 10)
  await agenda.settle()
  expect([...done].sort()).toEqual([...many, 'end'].sort())
  expect(done.at(-1)).toBe('end')
})
