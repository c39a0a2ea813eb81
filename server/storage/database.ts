import type Database from 'libsql'

/** Adds a column that tables in older databases lack. Does nothing if the column exists. */
export function addColumn(db: Database.Database, table: string, column: string) {
  const hasColumn = db
    .prepare('select 1 from pragma_table_info(?) where name = ?')
    .get(table, column.split(' ')[0])
  if (!hasColumn) db.exec(`alter table ${table} add column ${column}`)
}

/** Runs `work` in a transaction, or as a part of the current one. */
export const atomic = <Result>(db: Database.Database, work: () => Result): Result =>
  db.inTransaction ? work() : db.transaction(work)()
