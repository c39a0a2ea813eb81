import type Database from 'libsql'

/** The database and the clock that all parts of the server share. */
export interface Base {
  db: Database.Database
  /** Returns the time in ms since the epoch. Tests set it. */
  now: () => number
}
