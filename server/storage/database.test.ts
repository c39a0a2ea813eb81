import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'libsql'
import { expect, it } from 'vitest'
import { atomic, atomicRead, write } from './database'

it('can save after another program has tried to write in the middle of a transaction', () => {
  const file = join(mkdtempSync(join(tmpdir(), 'data-')), 'company.db')
  const [db, other] = [new Database(file), new Database(file)]
  db.exec('pragma journal_mode = wal; create table notes (text)')
  const add = () => db.prepare("insert into notes values ('own')").run()
  const change = () => {
    db.prepare('select * from notes').all()
    other.exec("insert into notes values ('other')")
    add()
  }
  expect(() => atomic(db, change)).toThrow('locked')
  expect(atomic(db, add).changes).toBe(1)
})

it('lets people read while another program has locked the database, and saves everything afterwards', () => {
  const file = join(mkdtempSync(join(tmpdir(), 'data-')), 'company.db')
  const [db, other] = [new Database(file), new Database(file)]
  db.exec('pragma journal_mode = wal; create table notes (text)')
  const add = () => write(db, 'insert into notes values (?)', 'own')
  other.exec('begin immediate')
  expect(add).toThrow('locked')
  expect(atomicRead(db, () => db.prepare('select * from notes').all())).toEqual([])
  other.exec('commit')
  add()
  expect(atomic(db, add).changes).toBe(1)
  expect(other.prepare('select * from notes').all()).toHaveLength(2)
})
