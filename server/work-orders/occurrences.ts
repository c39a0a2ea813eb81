import { randomInt } from 'node:crypto'
import type {
  WorkOrderPrincipal,
  WorkOrderStatus,
  WorkOrderStatusCounts,
} from '../../src/api/records/workOrders'
import { formatDate, timeToDate } from '../../src/app/formatting/dates'
import { statusTabs, statusCountFields } from '../../src/features/work-orders/rules'
import {
  newId,
  Records,
  type Filter,
  type Involvement,
  type PageQuery,
  type Stored,
} from '../storage/records'
import { textOfHtml } from '../../src/app/formatting/textOfHtml'
import { shorten, periodText } from '../texts'
import type { Services } from '../services'
import { reminderTime } from './reminders'
import type { OccurrenceTime } from './repetition'
import { statusAt, statusOfAll, statusOfPart, type PartProgress } from './status'

export interface Content {
  /** 1 flash note, 2 question, 3 work order. */
  type: 1 | 2 | 3
  title: string
  /** HTML. */
  description: string
  /** JSON text of the files. */
  attachment: string
  cooperativeFile: string
  /** 2: progress needs a file. */
  isNeedVoucher: 1 | 2
  /** The `userId` of everyone who gets a copy. */
  carbon: string[]
}

export interface Report {
  schedule: number
  remark: string
  voucher: string
}

export type Scores = Required<Pick<WorkOrderPrincipal, 'qualityScore' | 'responseSpeed' | 'resourceful'>>

/** There can be thousands: what nobody has said yet takes no room. */
export interface Part extends PartProgress {
  id: string
  /** The `userId`. */
  principal: string
  remark?: string
  voucher?: string
  updateTime?: string
  scores?: Scores
  reports?: (Report & { by: string; at: string })[]
  transfers?: { id: string; by: string; to: string; at: string }[]
}

/** One time that a work order is to be done. */
export interface Occurrence extends Content, OccurrenceTime {
  workOrderId: string
  status: WorkOrderStatus
  /** 1 has files for co-operation, 2 has none. */
  hasCooperativeFile: 1 | 2
  /** Nobody but the initiator has to do with it. */
  isForSelf?: boolean
  hasLimit: 1 | 2
  isRepetition: 1 | 2
  /** How often the period has been changed for this occurrence alone. */
  cycleUpdateNum: number
  parts: Part[]
  /** Who marked it as a key point for themselves. */
  marks: string[]
  /** Whom it concerned once: the notices they got still open it. */
  readers: string[]
}

/** Characters. A longer text stays in the work order. */
const longestInNotice = 20_000

/** Why someone is told of a work order. */
const reasons = { created: 1, added: 2, dueSoon: 3, overdue: 4 }

/** The id of a part begins with that of its occurrence. Those of earlier versions have nothing in common with it. */
export const newParts = (occurrenceId: string, principals: string[]): Part[] =>
  principals.map(principal => ({
    id: `${occurrenceId}-${randomInt(2 ** 47).toString(36)}`,
    principal,
    schedule: 0,
  }))

export const principalIdsOf = (parts: Part[]) => parts.map(({ principal }) => principal)
export const isUnfinished = ({ parts }: Pick<Occurrence, 'parts'>) => statusOfAll(parts) < 3
export const hasNoProgress = (parts: Part[]) => parts.every(({ schedule }) => !schedule)
/** Who still has something to do. Notes and questions ask for nothing. */
export const openPrincipalIds = ({ type, parts }: Occurrence) =>
  type === 3 ? principalIdsOf(parts.filter(({ closed }) => !closed)) : []
export const distinct = <T>(values: T[]) => [...new Set(values)]

/** Whom it concerns now: the initiator, the principals and who gets a copy. */
export const involvedIds = ({
  createId,
  carbon,
  parts,
}: Pick<Stored<Occurrence>, 'createId' | 'carbon' | 'parts'>) => [
  createId,
  ...carbon,
  ...principalIdsOf(parts),
]

/** Whom an occurrence has concerned once, and after a change does not any more. */
function formerOf(before: Stored<Occurrence>, after: Stored<Occurrence>) {
  const concerned = new Set(involvedIds(after))
  return distinct([...before.readers, ...involvedIds(before)]).filter(userId => !concerned.has(userId))
}

export const canReadWorkOrder = (occurrence: Stored<Occurrence>, userId: string) =>
  occurrence.readers.includes(userId) || involvedIds(occurrence).includes(userId)

/** The parts after one was handed over. Whoever is a principal already gets no second part. */
export function transferPart(parts: Part[], part: Part, to: string, by: string, at: string) {
  if (parts.some(({ principal }) => principal === to)) return parts.filter(each => each !== part)
  const transfers = [...(part.transfers ?? []), { id: newId(), by, to, at }]
  return parts.map(each => (each === part ? { ...part, principal: to, transfers } : each))
}

/** What a list of work orders is asked for. */
export interface Search {
  /** Those that the user 1 began, 2 does, 3 gets a copy of; 4 all of them, 5 all but the copies. */
  showType: 1 | 2 | 3 | 4 | 5
  status?: WorkOrderStatus
  type?: Occurrence['type'][]
  title?: string
  hasCooperativeFile?: 1 | 2
  isRepetition?: 1 | 2
  initiator?: string[]
  principal?: string[]
  startTime?: string
  endTime?: string
}

const listRoles = {
  1: 'initiator',
  2: 'principal',
  3: 'carbon',
  4: undefined,
  5: ['initiator', 'principal'],
}

/** The occurrences of all work orders, with the reminders and lists that follow from them. */
export class Occurrences {
  readonly records

  constructor(private readonly services: Services) {
    this.records = new Records<Occurrence>(services.db, 'work-order-occurrence', {
      fields: [
        'workOrderId',
        'status',
        'type',
        'title',
        'startTime',
        'endTime',
        'isRepetition',
        'hasCooperativeFile',
        'isForSelf',
      ],
      people: occurrence => this.involved(occurrence),
      shortenedFields: ['description'],
      omittedFields: ['attachment', 'cooperativeFile'],
      isUnlimited: true,
      searchTexts: ({ title, description, createId, parts }) => [
        title,
        textOfHtml(description),
        ...this.namesOf([createId, ...principalIdsOf(parts)]),
      ],
    })
    services.jobQueue.on('work-order-due-soon', id => this.remindOpen(id, 'dueSoon'))
    services.jobQueue.on('work-order-overdue', id => {
      this.change(id, {})
      this.remindOpen(id, 'overdue')
    })
  }

  get time() {
    return formatDate(this.services.now())
  }

  get = (id: string) => this.records.get(id)

  findByPart = (partId: string) =>
    this.records.get(partId.split('-')[0]) ?? this.records.find({ people: { person: partId } })

  /** The oldest first. */
  listOfOrder = (workOrderId: string) => this.records.list({ where: { workOrderId }, isOldestFirst: true })

  /** A list of principals goes by the status of their own part, the others by that of the whole. */
  private involved({ id, createId, carbon, parts, status, endTime }: Stored<Occurrence>): Involvement[] {
    const { time } = this
    return [
      { person: createId, role: 'initiator', state: status },
      ...carbon.map(person => ({ person, role: 'carbon', state: status })),
      ...parts.map(part => ({
        person: part.principal,
        role: 'principal',
        state: this.statusOf(part, endTime, time),
      })),
      // So that the occurrence is found by the id of a part.
      ...parts.filter(part => !part.id.startsWith(id)).map(part => ({ person: part.id, role: '' })),
    ]
  }

  statusOf = (part: Part, endTime: string, time = this.time) => statusAt(statusOfPart(part), endTime, time)

  /** Those of a work order whose time has not passed. */
  current(workOrderId: string) {
    const [today] = this.time.split(' ')
    return this.listOfOrder(workOrderId).filter(({ day, endTime }) =>
      endTime ? endTime > this.time : day >= today,
    )
  }

  /** Of these, those that are not finished. */
  ahead = (workOrderId: string) => this.current(workOrderId).filter(isUnfinished)

  /** The newest first. */
  page = <Shown>(me: string, search: Search & PageQuery, show: (occurrence: Stored<Occurrence>) => Shown) =>
    this.records.lazyPage(search, this.filter(me, search, search.status), show)

  /** Of thousands of people the first 20: the texts of a work order have no place for more. */
  private namesOf = (userIds: string[]) =>
    userIds.slice(0, 20).map(id => this.services.people.accounts.get(id)?.nickName ?? '')

  counts(me: string, search: Search) {
    const counts = { total: 0 } as WorkOrderStatusCounts
    const isByPart = typeof listRoles[search.showType] === 'string'
    const all = isByPart ? undefined : this.records.countBy('status', this.filter(me, search))
    for (const { value } of statusTabs) {
      counts[statusCountFields[value]] = all
        ? (all.get(value) ?? 0)
        : this.records.count(this.filter(me, search, value))
      counts.total += counts[statusCountFields[value]]
    }
    return counts
  }

  private filter(me: string, search: Search, status?: WorkOrderStatus): Filter<Occurrence> {
    const role = listRoles[search.showType]
    const state = typeof role === 'string' ? status : undefined
    const { initiator, principal, startTime, endTime } = search
    const others = distinct([...(initiator ?? []), ...(principal ?? [])]).filter(person => person !== me)
    return {
      ownerId: initiator,
      people: [
        { person: me, role, state },
        ...(principal ? [{ person: principal, role: 'principal' }] : []),
        // What one shares with these people, not what they do among themselves.
        ...(search.showType === 4 && (initiator ?? principal)
          ? [me, others].map(person => ({ person, role: ['initiator', 'principal'] }))
          : []),
      ],
      where: {
        status: state ? undefined : status,
        title: { contains: search.title },
        type: search.type,
        hasCooperativeFile: search.hasCooperativeFile,
        isRepetition: search.isRepetition,
        // What lies at least partly between the two times.
        endTime: { from: startTime },
        startTime: endTime ? { to: endTime, not: '' } : undefined,
      },
    }
  }

  add(
    occurrence: Omit<Occurrence, 'parts' | 'readers' | 'status' | 'hasCooperativeFile' | 'isForSelf'>,
    principals: string[],
    origin: { companyId: string; ownerId: string; createdAt: number },
  ) {
    const id = newId()
    const whole = { ...occurrence, parts: newParts(id, principals), readers: [] }
    const kept = this.records.insert(
      { ...whole, ...this.derived({ ...whole, createId: origin.ownerId }) },
      origin,
      id,
    )
    this.planReminders(kept)
    return kept
  }

  /**
   * Changes the given fields. Its status, who may read it and its reminders follow. Of what `by` has changed those hear
   * who are not done; with `isForAll` the rest of its series changes too.
   */
  change(which: string | Stored<Occurrence>, changes: Partial<Occurrence>, by?: string, isForAll = false) {
    const before = typeof which === 'string' ? this.records.get(which) : which
    if (!before) return
    const changed = { ...before, ...changes }
    const readers = changes.parts || changes.carbon ? formerOf(before, changed) : before.readers
    const after = this.records.change(before, { ...changes, ...this.derived(changed), readers })!
    this.planReminders(after)
    if (by) this.tellDoers(before, after, by, isForAll)
    return after
  }

  /** That it ends at another time, or is no longer theirs. For several occurrences the same text comes once. */
  private tellDoers(before: Stored<Occurrence>, after: Stored<Occurrence>, by: string, isForAll: boolean) {
    const present = new Set(principalIdsOf(after.parts))
    const doers = openPrincipalIds(before).filter(person => person !== by)
    const { startTime, endTime } = after
    const [staying, left] = [true, false].map(stays => doers.filter(person => present.has(person) === stays))
    this.write(left, before, '已不由您负责，无需继续处理', isForAll)
    if (endTime !== before.endTime)
      this.write(staying, after, `的周期已修改：${periodText(startTime, endTime) || '无期限'}`, true)
  }

  /** The company's words about a work order. Of a series they name the day, unless they are about all of it. */
  write(userIds: string[], { title, day, isRepetition }: Occurrence, news: string, isForAll: boolean) {
    const ofDay = isForAll || isRepetition === 1 ? '' : `${day.slice(5)} 的`
    this.services.chat.write(userIds, `${ofDay}工单“${shorten(title, 50)}”${news}`)
  }

  /** What follows from the rest of an occurrence. */
  private derived({
    createId,
    parts,
    carbon,
    endTime,
    cooperativeFile,
  }: Pick<Stored<Occurrence>, 'createId' | 'parts' | 'carbon' | 'endTime' | 'cooperativeFile'>) {
    return {
      status: statusAt(statusOfAll(parts), endTime, this.time),
      hasCooperativeFile: cooperativeFile ? 1 : 2,
      isForSelf: [...carbon, ...principalIdsOf(parts)].every(person => person === createId),
    } as const
  }

  refreshAll() {
    for (const id of this.records.ids()) this.change(id, {})
  }

  remove(id: string) {
    this.records.remove(id)
    this.services.jobQueue.schedule('work-order-due-soon', id)
    this.services.jobQueue.schedule('work-order-overdue', id)
  }

  private planReminders(occurrence: Stored<Occurrence>) {
    const { jobQueue, now } = this.services
    const open = isUnfinished(occurrence) && occurrence.endTime
    const later = (moment: Date | null) =>
      open && moment && moment.getTime() > now() ? moment.getTime() : undefined
    jobQueue.schedule('work-order-due-soon', occurrence.id, later(reminderTime(occurrence)))
    jobQueue.schedule('work-order-overdue', occurrence.id, later(timeToDate(occurrence.endTime)))
  }

  private remindOpen(id: string, reason: 'dueSoon' | 'overdue') {
    const occurrence = this.records.get(id)
    if (!occurrence) return
    const open = principalIdsOf(occurrence.parts.filter(({ closed }) => !closed))
    this.tell(occurrence, reason, reason === 'overdue' ? [occurrence.createId, ...open] : open)
  }

  /** Sends a reminder to each of the people but `doer`, who caused it. */
  tell(
    { id, title, description, startTime, endTime }: Stored<Occurrence>,
    reason: keyof typeof reasons,
    userIds: string[],
    doer?: string,
  ) {
    const { chat, now } = this.services
    // What comes by itself with a new day wakes nobody.
    const isQuiet = !doer && new Date(now()).getHours() === 0
    // A million characters for each of thousands would take gigabytes.
    const isShort = description.length <= longestInNotice
    const detailVo = { title, description: isShort ? description : '', startTime, endTime }
    const data = { workOrderDetailId: id, detailVo, reminderType: reasons[reason] }
    const to = userIds.filter(userId => userId !== doer)
    chat.notify({ to, description: 'workOrder_remind', data, isQuiet })
  }
}
