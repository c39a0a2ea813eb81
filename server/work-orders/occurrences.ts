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
  /** 1: quick note, 2: question, 3: work order. Notes and questions can become work orders. */
  type: 1 | 2 | 3
  title: string
  /** HTML. */
  description: string
  /** Files, as JSON. */
  attachment: string
  cooperativeFile: string
  /** 2: each progress report needs a file. */
  isNeedVoucher: 1 | 2
  /** `userId`s of the people who get a copy. */
  carbon: string[]
}

export interface Report {
  schedule: number
  remark: string
  voucher: string
}

export type Scores = Required<Pick<WorkOrderPrincipal, 'qualityScore' | 'responseSpeed' | 'resourceful'>>

/** An assignee's share of an occurrence. There can be thousands, so empty fields aren't stored. */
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

/** One of the times at which a work order has to be done. */
export interface Occurrence extends Content, OccurrenceTime {
  workOrderId: string
  status: WorkOrderStatus
  /** 1: has a `cooperativeFile`, 2: has none. */
  hasCooperativeFile: 1 | 2
  /** Whether only the initiator is involved. */
  isForSelf?: boolean
  hasLimit: 1 | 2
  isRepetition: 1 | 2
  /** How often the initiator has changed the period of this occurrence. */
  cycleUpdateNum: number
  parts: Part[]
  /** People who have marked the work order as important. */
  marks: string[]
  /** People who were involved before. They can still open the work order from their notices. */
  readers: string[]
}

/** In characters. Notices leave out longer descriptions. */
const maxNoticeTextLength = 20_000

/** Reasons for a notice, with the numbers that phones expect. */
const reminderTypes = { created: 1, added: 2, dueSoon: 3, overdue: 4 }

/** The id of each part begins with that of the occurrence. Parts from earlier versions have other ids. */
export const newParts = (occurrenceId: string, principals: string[]): Part[] =>
  principals.map(principal => ({
    id: `${occurrenceId}-${randomInt(2 ** 47).toString(36)}`,
    principal,
    schedule: 0,
  }))

export const principalIdsOf = (parts: Part[]) => parts.map(({ principal }) => principal)
export const isUnfinished = ({ parts }: Pick<Occurrence, 'parts'>) => statusOfAll(parts) < 3
export const hasNoProgress = (parts: Part[]) => parts.every(({ schedule }) => !schedule)
/** Returns the assignees who still have work to do. Notes and questions require none. */
export const openPrincipalIds = ({ type, parts }: Occurrence) =>
  type === 3 ? principalIdsOf(parts.filter(({ closed }) => !closed)) : []
export const distinct = <T>(values: T[]) => [...new Set(values)]

export const involvedIds = ({
  createId,
  carbon,
  parts,
}: Pick<Stored<Occurrence>, 'createId' | 'carbon' | 'parts'>) => [
  createId,
  ...carbon,
  ...principalIdsOf(parts),
]

/** Returns people who were once involved, but aren't after the change. */
function formerReaderIds(before: Stored<Occurrence>, after: Stored<Occurrence>) {
  const involved = new Set(involvedIds(after))
  return distinct([...before.readers, ...involvedIds(before)]).filter(userId => !involved.has(userId))
}

export const canReadWorkOrder = (occurrence: Stored<Occurrence>, userId: string) =>
  occurrence.readers.includes(userId) || involvedIds(occurrence).includes(userId)

/** Transfers an assignee's part. Recipients who already are assignees get no second part. */
export function transferPart(parts: Part[], part: Part, recipientId: string, changerId: string, at: string) {
  if (parts.some(({ principal }) => principal === recipientId)) return parts.filter(each => each !== part)
  const transfers = [...(part.transfers ?? []), { id: newId(), by: changerId, to: recipientId, at }]
  return parts.map(each => (each === part ? { ...part, principal: recipientId, transfers } : each))
}

export interface Search {
  /**
   * Work orders of which the user is 1: initiator, 2: assignee, 3: recipient of a copy, 4: any of these, 5: initiator
   * or assignee.
   */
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

/** Stores occurrences of work orders, and sends reminders. */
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
      people: occurrence => this.involvedPeople(occurrence),
      shortenedFields: ['description'],
      omittedFields: ['attachment', 'cooperativeFile'],
      isUnlimited: true,
      searchTexts: ({ title, description, createId, parts }) => [
        title,
        textOfHtml(description),
        ...this.namesOf([createId, ...principalIdsOf(parts)]),
      ],
    })
    services.jobQueue.on('work-order-due-soon', id => this.remindPrincipals(id, 'dueSoon'))
    services.jobQueue.on('work-order-overdue', id => {
      this.change(id, {})
      this.remindPrincipals(id, 'overdue')
    })
  }

  get time() {
    return formatDate(this.services.now())
  }

  get = (id: string) => this.records.get(id)

  findByPart = (partId: string) =>
    this.records.get(partId.split('-')[0]) ?? this.records.find({ people: { person: partId } })

  /** Oldest first. */
  listOfOrder = (workOrderId: string) => this.records.list({ where: { workOrderId }, isOldestFirst: true })

  /** For assignees, `state` is the status of their own part, by which they filter their list. */
  private involvedPeople({
    id,
    createId,
    carbon,
    parts,
    status,
    endTime,
  }: Stored<Occurrence>): Involvement[] {
    const { time } = this
    return [
      { person: createId, role: 'initiator', state: status },
      ...carbon.map(person => ({ person, role: 'carbon', state: status })),
      ...parts.map(part => ({
        person: part.principal,
        role: 'principal',
        state: this.statusOf(part, endTime, time),
      })),
      // For parts from earlier versions, whose ids don't contain that of the occurrence.
      ...parts.filter(part => !part.id.startsWith(id)).map(part => ({ person: part.id, role: '' })),
    ]
  }

  statusOf = (part: Part, endTime: string, time = this.time) => statusAt(statusOfPart(part), endTime, time)

  /** Returns occurrences that aren't over yet. */
  listCurrent(workOrderId: string) {
    const [today] = this.time.split(' ')
    return this.listOfOrder(workOrderId).filter(({ day, endTime }) =>
      endTime ? endTime > this.time : day >= today,
    )
  }

  listUnfinished = (workOrderId: string) => this.listCurrent(workOrderId).filter(isUnfinished)

  /** Newest first. */
  page = <Shown>(myId: string, search: Search & PageQuery, show: (occurrence: Stored<Occurrence>) => Shown) =>
    this.records.lazyPage(search, this.filter(myId, search, search.status), show)

  /** Returns the first 20 names: there may be thousands, and search texts have a limited length. */
  private namesOf = (userIds: string[]) =>
    userIds.slice(0, 20).map(id => this.services.people.accounts.get(id)?.nickName ?? '')

  counts(myId: string, search: Search) {
    const counts = { total: 0 } as WorkOrderStatusCounts
    const isByPart = typeof listRoles[search.showType] === 'string'
    const countsByStatus = isByPart ? undefined : this.records.countBy('status', this.filter(myId, search))
    for (const { value } of statusTabs) {
      counts[statusCountFields[value]] = countsByStatus
        ? (countsByStatus.get(value) ?? 0)
        : this.records.count(this.filter(myId, search, value))
      counts.total += counts[statusCountFields[value]]
    }
    return counts
  }

  private filter(myId: string, search: Search, status?: WorkOrderStatus): Filter<Occurrence> {
    const role = listRoles[search.showType]
    const state = typeof role === 'string' ? status : undefined
    const { initiator, principal, startTime, endTime } = search
    const otherIds = distinct([...(initiator ?? []), ...(principal ?? [])]).filter(person => person !== myId)
    return {
      ownerId: initiator,
      people: [
        { person: myId, role, state },
        ...(principal ? [{ person: principal, role: 'principal' }] : []),
        // Both the user and one of the other people have to be initiator or assignee.
        ...(search.showType === 4 && (initiator ?? principal)
          ? [myId, otherIds].map(person => ({ person, role: ['initiator', 'principal'] }))
          : []),
      ],
      where: {
        status: state ? undefined : status,
        title: { contains: search.title },
        type: search.type,
        hasCooperativeFile: search.hasCooperativeFile,
        isRepetition: search.isRepetition,
        // Finds occurrences that overlap with the searched period.
        endTime: { from: startTime },
        startTime: endTime ? { to: endTime, not: '' } : undefined,
      },
    }
  }

  add(
    occurrence: Omit<Occurrence, 'parts' | 'readers' | 'status' | 'hasCooperativeFile' | 'isForSelf'>,
    principals: string[],
    metadata: { companyId: string; ownerId: string; createdAt: number },
  ) {
    const id = newId()
    const content = { ...occurrence, parts: newParts(id, principals), readers: [] }
    const saved = this.records.insert(
      { ...content, ...this.derivedFields({ ...content, createId: metadata.ownerId }) },
      metadata,
      id,
    )
    this.planReminders(saved)
    return saved
  }

  /**
   * Also updates the status, `readers` and reminders. With a `changerId`, tells assignees about a new end or their
   * removal. With `isForSeries`, messages about removals don't name the day.
   */
  change(
    idOrOccurrence: string | Stored<Occurrence>,
    changes: Partial<Occurrence>,
    changerId?: string,
    isForSeries = false,
  ) {
    const before = typeof idOrOccurrence === 'string' ? this.records.get(idOrOccurrence) : idOrOccurrence
    if (!before) return
    const changed = { ...before, ...changes }
    const readers = changes.parts || changes.carbon ? formerReaderIds(before, changed) : before.readers
    const after = this.records.change(before, { ...changes, ...this.derivedFields(changed), readers })!
    this.planReminders(after)
    if (changerId) this.notifyPrincipals(before, after, changerId, isForSeries)
    return after
  }

  /** Identical messages about several occurrences are sent once. */
  private notifyPrincipals(
    before: Stored<Occurrence>,
    after: Stored<Occurrence>,
    changerId: string,
    isForSeries: boolean,
  ) {
    const presentIds = new Set(principalIdsOf(after.parts))
    const openIds = openPrincipalIds(before).filter(person => person !== changerId)
    const { startTime, endTime } = after
    const [stayingIds, removedIds] = [true, false].map(stays =>
      openIds.filter(person => presentIds.has(person) === stays),
    )
    this.sendText(removedIds, before, '已不由您负责，无需继续处理', isForSeries)
    if (endTime !== before.endTime)
      this.sendText(stayingIds, after, `的周期已修改：${periodText(startTime, endTime) || '无期限'}`, true)
  }

  sendText(userIds: string[], { title, day, isRepetition }: Occurrence, text: string, isForSeries: boolean) {
    const ofDay = isForSeries || isRepetition === 1 ? '' : `${day.slice(5)} 的`
    this.services.chat.write(userIds, `${ofDay}工单“${shorten(title, 50)}”${text}`)
  }

  private derivedFields({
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
    const isOpen = isUnfinished(occurrence) && occurrence.endTime
    const toDueTime = (moment: Date | null) =>
      isOpen && moment && moment.getTime() > now() ? moment.getTime() : undefined
    jobQueue.schedule('work-order-due-soon', occurrence.id, toDueTime(reminderTime(occurrence)))
    jobQueue.schedule('work-order-overdue', occurrence.id, toDueTime(timeToDate(occurrence.endTime)))
  }

  private remindPrincipals(id: string, reason: 'dueSoon' | 'overdue') {
    const occurrence = this.records.get(id)
    if (!occurrence) return
    const openIds = principalIdsOf(occurrence.parts.filter(({ closed }) => !closed))
    this.notify(occurrence, reason, reason === 'overdue' ? [occurrence.createId, ...openIds] : openIds)
  }

  notify(
    { id, title, description, startTime, endTime }: Stored<Occurrence>,
    reason: keyof typeof reminderTypes,
    userIds: string[],
    causerId?: string,
  ) {
    const { chat, now } = this.services
    // Automatic notices in the hour after midnight cause no push notice.
    const isQuiet = !causerId && new Date(now()).getHours() === 0
    // Long texts are left out: 200,000 characters for thousands of people would take gigabytes.
    const isShort = description.length <= maxNoticeTextLength
    const detailVo = { title, description: isShort ? description : '', startTime, endTime }
    const data = { workOrderDetailId: id, detailVo, reminderType: reminderTypes[reason] }
    const to = userIds.filter(userId => userId !== causerId)
    chat.notify({ to, description: 'workOrder_remind', data, isQuiet })
  }
}
