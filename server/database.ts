import type Database from 'libsql'

/** All of it is stored, or nothing. May stand inside another one. */
export const atomic = <Result>(db: Database.Database, work: () => Result): Result =>
  db.inTransaction ? work() : db.transaction(work)()
