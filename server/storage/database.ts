import type Database from 'libsql'

/** Adds a column that tables in older databases lack. Does nothing if the column exists. */
export function addColumn(db: Database.Database, table: string, column: string) {
  const hasColumn = db
    .prepare('select 1 from pragma_table_info(?) where name = ?')
    .get(table, column.split(' ')[0])
  if (!hasColumn) db.exec(`alter table ${table} add column ${column}`)
}

/** Whether the database can't be written: the disk is full or broken, or another program has locked the database. */
export const isStorageFailure = (error: unknown) =>
  /^SQLITE_(FULL|IOERR|BUSY|READONLY)/.test((error as { code?: string } | undefined)?.code ?? '')

/** In ms. */
const retryDelay = 10_000

/** For changes that the server makes by itself. If the disk is full, makes them when it has space again. */
export function retryUntilSaved(work: () => void) {
  try {
    work()
  } catch (error) {
    if (!isStorageFailure(error)) throw error
    setTimeout(() => retryUntilSaved(work), retryDelay).unref()
  }
}

/** What to do after the current transaction, by database. */
const commitActions = new WeakMap<Database.Database, (() => void)[]>()

/**
 * Runs `work` in a transaction, or as a part of the current one. Use it instead of `db.transaction`, which never runs
 * the actions of `afterCommit`.
 */
export function atomic<Result>(db: Database.Database, work: () => Result): Result {
  if (db.inTransaction) return work()
  const actions: (() => void)[] = []
  commitActions.set(db, actions)
  let result: Result
  // Immediate, so that no other program can write between a read and a write of `work`: then this write would fail, and
  // all later ones too until the server restarts.
  db.exec('begin immediate')
  try {
    result = work()
    db.exec('commit')
  } catch (error) {
    // If the disk is full, the database has already ended the transaction.
    if (db.inTransaction) db.exec('rollback')
    throw error
  }
  for (const action of actions)
    try {
      action()
    } catch (error) {
      // The changes are saved, so the request must not fail.
      console.error('After a transaction', error)
    }
  return result
}

/**
 * Like `atomic`, but also returns the result if it could not be saved. For requests that read something and store who
 * has read it: with a full disk, people can still read.
 */
export function atomicRead<Result>(db: Database.Database, work: () => Result): Result {
  let answer: { result: Result } | undefined
  try {
    return atomic(db, () => (answer = { result: work() }).result)
  } catch (error) {
    if (!answer || !isStorageFailure(error)) throw error
    console.error('Reading', error)
    return answer.result
  }
}

/**
 * Runs `action` after the current transaction, or at once if there is none. It never runs if the transaction fails:
 * phones must not hear of changes that were not saved.
 */
export function afterCommit(db: Database.Database, action: () => void) {
  if (db.inTransaction) commitActions.get(db)?.push(action)
  else action()
}
