import type { Viewer } from '../src/api/records/knowledge'
import { formatDate } from '../src/app/formatting/dates'
import { Records } from './storage/records'
import type { Services } from './services'

interface Mark {
  /** Id of the record that is marked. */
  subject: string
  /** How long the person has read the record. */
  seconds?: number
}

/** Maximum number of people shown for a record. Thousands may have marked it. */
const maxViewers = 100
/** Maximum number of people shown for all records on a page: with 100 for each, ten articles took 100 KB. */
const maxViewersOnPage = 300

/** People who have liked, saved, read or followed something. Each person counts once. */
export class Marks {
  private readonly records
  private readonly people
  private readonly jobQueue
  private readonly now

  constructor(
    { db, people, jobQueue, now }: Services,
    private readonly kind: string,
  ) {
    this.people = people
    this.jobQueue = jobQueue
    this.now = now
    this.records = new Records<Mark>(db, kind, { fields: ['subject'], orders: [['subject', {}]] })
    jobQueue.on(`${kind} to remove`, id => this.records.remove(id))
  }

  private idOf = (recordId: string, userId: string) => `${this.kind} ${recordId} ${userId}`

  /** Marks a record, and returns how many people have done so. */
  add(recordId: string, userId: string, seconds = 0) {
    const id = this.idOf(recordId, userId)
    const existing = this.records.get(id)
    if (!existing) {
      const origin = { companyId: '', ownerId: userId, createdAt: this.now() }
      this.records.insert({ subject: recordId, seconds: seconds || undefined }, origin, id)
    } else if (seconds) this.records.change(id, { seconds: (existing.seconds ?? 0) + seconds })
    return this.count(recordId)
  }

  remove(recordId: string, userId: string) {
    this.records.remove(this.idOf(recordId, userId))
    return this.count(recordId)
  }

  count = (recordId: string) => this.records.count({ where: { subject: recordId } })

  counts = () => this.records.countBy('subject')

  filterMarked(recordIds: string[], userId: string) {
    const marks = this.records.getMany(recordIds.map(recordId => this.idOf(recordId, userId)))
    return new Set(marks.map(({ subject }) => subject))
  }

  countMarkedBy = (userId: string) => this.records.count({ ownerId: userId })

  idsMarkedBy = (userId: string) =>
    this.records.pluck(['subject'], { ownerId: userId }).map(({ subject }) => subject)

  /**
   * Returns the people who have marked a record, latest first. `timeField` is the field in which phones expect the
   * time.
   */
  viewers(recordId: string, timeField?: 'likeTime' | 'collectTime', recordsOnPage = 1): Viewer[] {
    const pageSize = Math.min(maxViewers, Math.ceil(maxViewersOnPage / recordsOnPage))
    const marks = this.records.page({ pageSize }, { where: { subject: recordId } }).list
    const users = this.people.usersById(marks.map(({ createId }) => createId))
    return marks.map(({ createId, createdAt, seconds = 0 }) => ({
      userId: createId,
      userName: users.get(createId)?.nickName ?? '',
      avatar: users.get(createId)?.avatar ?? '',
      ...(timeField ? { [timeField]: formatDate(createdAt) } : { viewTime: seconds }),
    }))
  }

  userIdsOn = (recordId: string) =>
    this.records.ids({ where: { subject: recordId } }).map(id => id.slice(id.lastIndexOf(' ') + 1))

  /** Removes all marks on a record. There may be thousands, so jobs do it. */
  removeAll = (recordId: string) =>
    this.jobQueue.enqueueAll(`${this.kind} to remove`, this.records.ids({ where: { subject: recordId } }))

  removeAllBy = (userId: string) =>
    this.jobQueue.enqueueAll(`${this.kind} to remove`, this.records.ids({ ownerId: userId }))
}
