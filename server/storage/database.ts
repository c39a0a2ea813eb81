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

function begin(db: Database.Database) {
  try {
    // Immediate, so that no other program can write between a read and a write of a transaction: then this write would
    // fail, and all later ones too until the server restarts.
    db.exec('begin immediate; pragma busy_timeout = 5000')
  } catch (error) {
    // Nobody can even read while the server waits for another program. So only the first transaction waits for it.
    db.exec('pragma busy_timeout = 0')
    throw error
  }
}

/**
 * Runs `work` in a transaction, or as a part of the current one. Use it instead of `db.transaction`, which never runs
 * the actions of `afterCommit`.
 */
export function atomic<Result>(db: Database.Database, work: () => Result): Result {
  if (db.inTransaction) return work()
  const actions: (() => void)[] = []
  commitActions.set(db, actions)
  let result: Result
  begin(db)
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
 * Runs a statement that writes. Use it instead of `db.prepare(sql).run`: if another program has locked the database, a
 * statement outside of a transaction stays open, and all later changes are lost until the server restarts.
 */
export const write = (db: Database.Database, sql: string, ...values: unknown[]) =>
  atomic(db, () => db.prepare(sql).run(values))

/**
 * Like `atomic`, but also returns the result if it could not be saved. For requests that read something and store who
 * has read it: with a full disk, people can still read.
 */
export function atomicRead<Result>(db: Database.Database, work: () => Result): Result {
  let answer: { result: Result } | undefined
  try {
    return atomic(db, () => (answer = { result: work() }).result)
  } catch (error) {
    if (!isStorageFailure(error)) throw error
    console.error('Reading', error)
    // Without an answer, another program has locked the database. Then people can read what they have read before.
    return answer ? answer.result : work()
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
