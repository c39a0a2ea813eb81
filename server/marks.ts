import type { Viewer } from '../src/api/records/knowledge'
import { formatDate } from '../src/app/dates'
import { Records } from './records'
import type { Services } from './services'

interface Mark {
  /** The record that is marked. */
  subject: string
  seconds?: number
}

/** The latest so many are named, of thousands who may have left a mark. */
const mostNamed = 100
/** On one page, whatever its length: with 100 names each, ten articles weighed 100 KB. */
const mostOnPage = 300

/** What people leave on the records of a domain, each once: that they like, have collected or have read one. */
export class Marks {
  private readonly records
  private readonly people
  private readonly agenda
  private readonly now

  constructor(
    { db, people, agenda, now }: Services,
    private readonly kind: string,
  ) {
    this.people = people
    this.agenda = agenda
    this.now = now
    this.records = new Records<Mark>(db, kind, { fields: ['subject'], orders: [['subject', {}]] })
    agenda.on(`${kind} to remove`, id => this.records.remove(id))
  }

  private idOf = (subject: string, userId: string) => `${this.kind} ${subject} ${userId}`

  /** The answer is how many there are now. */
  add(subject: string, userId: string, seconds = 0) {
    const id = this.idOf(subject, userId)
    const known = this.records.get(id)
    if (!known) {
      const origin = { company: '', owner: userId, at: this.now() }
      this.records.insert({ subject, seconds: seconds || undefined }, origin, id)
    } else if (seconds) this.records.change(id, { seconds: (known.seconds ?? 0) + seconds })
    return this.count(subject)
  }

  remove(subject: string, userId: string) {
    this.records.remove(this.idOf(subject, userId))
    return this.count(subject)
  }

  count = (subject: string) => this.records.count({ where: { subject } })

  /** How many there are on each record that has some. */
  counts = () => this.records.countBy('subject')

  /** Those of the records that have the user's mark. */
  having(subjects: string[], userId: string) {
    const marks = this.records.named(subjects.map(subject => this.idOf(subject, userId)))
    return new Set(marks.map(({ subject }) => subject))
  }

  countOf = (userId: string) => this.records.count({ owner: userId })

  /** All records with the user's mark. */
  of = (userId: string) => this.records.brief(['subject'], { owner: userId }).map(({ subject }) => subject)

  /** Who has left a mark, the latest first. `time` is what phones call its time, `among` the records on the page. */
  viewers(subject: string, time?: 'likeTime' | 'collectTime', among = 1): Viewer[] {
    const pageSize = Math.min(mostNamed, Math.ceil(mostOnPage / among))
    const marks = this.records.page({ pageSize }, { where: { subject } }).list
    const users = this.people.usersById(marks.map(({ createId }) => createId))
    return marks.map(({ createId, createdAt, seconds = 0 }) => ({
      userId: createId,
      userName: users.get(createId)?.nickName ?? '',
      avatar: users.get(createId)?.avatar ?? '',
      ...(time ? { [time]: formatDate(createdAt) } : { viewTime: seconds }),
    }))
  }

  /** Everybody with a mark on a record. */
  usersOn = (subject: string) =>
    this.records.ids({ where: { subject } }).map(id => id.slice(id.lastIndexOf(' ') + 1))

  /** For a record that is gone. There may be thousands: they go between the requests of others. */
  removeAll = (subject: string) =>
    this.agenda.forEach(`${this.kind} to remove`, this.records.ids({ where: { subject } }))

  /** For someone who has left. */
  removeAllOf = (userId: string) =>
    this.agenda.forEach(`${this.kind} to remove`, this.records.ids({ owner: userId }))
}
