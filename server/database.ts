import type Database from 'libsql'

/** Adds a column to a table of an earlier version. */
export function addColumn(db: Database.Database, table: string, column: string) {
  const isThere = db
    .prepare('select 1 from pragma_table_info(?) where name = ?')
    .get(table, column.split(' ')[0])
  if (!isThere) db.exec(`alter table ${table} add column ${column}`)
}

/** All of it is stored, or nothing. May stand inside another one. */
export const atomic = <Result>(db: Database.Database, work: () => Result): Result =>
  db.inTransaction ? work() : db.transaction(work)()
