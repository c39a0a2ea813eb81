import type Database from 'libsql'
import { addColumn, atomic, isStorageFailure, write } from './database'

interface Job {
  kind: string
  subject: string
  at: number
}

/** Lower numbers run first, so that a few jobs don't wait behind thousands of others. */
export const priorities = { normal: 0, bulk: 1, last: 2 }

/** The table of jobs is called `agenda`, and its column for the priority `turn`. */
export function createJobTable(db: Database.Database) {
  db.exec(`create table if not exists agenda (
    kind text not null, subject text not null, at integer not null, primary key (kind, subject)
  ) without rowid`)
  addColumn(db, 'agenda', 'turn integer not null default 0')
  db.exec(`drop index if exists agenda_by_time;
    create index if not exists agenda_by_turn on agenda (turn, at)`)
}

/** Kind of the job that enqueues the rest of a batch larger than `writeBatchSize`. */
const enqueueRestKind = 'further entries'
/** Batches of up to this many jobs have normal priority. */
const smallBatch = 20
const writeBatchSize = 2000

/** How long jobs may run before waiting requests are answered, in ms. */
const maxRunTime = 5

/** How long all jobs wait if the database can't be written, in ms. */
const failurePause = 10_000

/**
 * Persistent job queue: reminders, the next record of a series, work that takes too long for one request. Due jobs
 * run by priority, then by time, with the next request or timer tick, also after a restart. Each job is a
 * transaction.
 */
export class JobQueue {
  private readonly handlers = new Map<string, (subject: string, dueAt: number) => void>()
  private readonly nextJob
  private isRunning = false

  constructor(
    private readonly db: Database.Database,
    private readonly now: () => number,
  ) {
    createJobTable(db)
    this.on(enqueueRestKind, (text, dueAt) => {
      const [kind, subjects] = JSON.parse(text) as [string, string[]]
      this.enqueueAll(kind, subjects, dueAt)
    })
    this.nextJob = db.prepare(`select * from agenda
      where turn = ? and at <= ? and kind in (select value from json_each(?)) order by at limit 1`)
  }

  on(kind: string, handle: (subject: string, dueAt: number) => void) {
    this.handlers.set(kind, handle)
  }

  /**
   * Schedules a job for a subject, such as a record's id. It replaces the subject's earlier job of this kind. Without
   * a time, that job is cancelled.
   */
  schedule(kind: string, subject: string, dueAt?: number) {
    if (dueAt === undefined)
      write(this.db, 'delete from agenda where kind = ? and subject = ?', kind, subject)
    else this.insert([subject], kind, dueAt, priorities.normal)
  }

  /** Whether the subject has a job of this kind that is due but hasn't run. */
  isDue = (kind: string, subject: string) =>
    !!this.db
      .prepare('select 1 from agenda where kind = ? and subject = ? and at <= ?')
      .get(kind, subject, this.now())

  private insert(subjects: string[], kind: string, dueAt: number, priority: number) {
    write(
      this.db,
      // Writes nothing if the job is the same, so that the server also starts with a full disk.
      `insert into agenda (kind, subject, at, turn) select ?, value, ?, ? from json_each(?) where true
        on conflict do update set at = excluded.at, turn = excluded.turn
        where at <> excluded.at or turn <> excluded.turn`,
      ...[kind, dueAt, priority, JSON.stringify(subjects)],
    )
  }

  /** Enqueues a job that runs after the other due jobs. */
  enqueueLast(kind: string, subject: string) {
    this.insert([subject], kind, this.now(), priorities.last)
  }

  /** Enqueues a job for each subject, which may be thousands. Requests are answered in between. */
  enqueueAll(kind: string, subjects: string[], dueAt = this.now()) {
    this.insert(
      subjects.slice(0, writeBatchSize),
      kind,
      dueAt,
      subjects.length > smallBatch ? priorities.bulk : priorities.normal,
    )
    // Writing tens of thousands of jobs at once takes too long, so a job enqueues the rest.
    if (subjects.length > writeBatchSize)
      this.insert(
        [JSON.stringify([kind, subjects.slice(writeBatchSize)])],
        enqueueRestKind,
        dueAt,
        priorities.bulk,
      )
    setImmediate(() => this.run())
  }

  /** Runs due jobs for up to `maxTime` ms, and the rest later, between requests. */
  run(maxTime = maxRunTime) {
    if (!this.isRunning) this.runBatch(maxTime)
  }

  private runBatch(maxTime = maxRunTime) {
    const endsAt = performance.now() + maxTime
    const kinds = JSON.stringify([...this.handlers.keys()])
    try {
      do {
        let job: Job | undefined
        for (const priority of Object.values(priorities))
          job ??= this.nextJob.get(priority, this.now(), kinds) as Job | undefined
        this.isRunning = !!job
        if (!job) return
        this.runJob(job)
      } while (performance.now() < endsAt)
    } catch (error) {
      console.error('agenda', error)
      this.isRunning = true
      return void setTimeout(() => this.runBatch(), failurePause)
    }
    // Requests that have arrived in the meantime are answered first.
    setImmediate(() => this.runBatch())
  }

  private runJob(job: Job) {
    const { kind, subject, at } = job
    const remove = () =>
      write(this.db, 'delete from agenda where kind = ? and subject = ? and at = ?', kind, subject, at)
    try {
      atomic(this.db, () => {
        // Removed first, since the handler may schedule the same job again.
        remove()
        this.handlers.get(kind)!(subject, at)
      })
    } catch (error) {
      // Jobs wait until the disk has space again: without its next job, a repeating task would end for good.
      if (isStorageFailure(error)) throw error
      // A job that fails for another reason is dropped, so that it can't block the others.
      console.error('agenda', job, error)
      remove()
    }
  }

  async settle() {
    for (this.run(); this.isRunning;) await new Promise(setImmediate)
  }
}
