import type { WorkOrderPrincipal } from '../../src/api/records/workOrders'
import { formatDate, timeToDate } from '../../src/app/dates'
import { newId, Records, type Stored } from '../records'
import type { Services } from '../services'
import { reminderTime } from './reminders'
import type { Occasion } from './repetition'
import { statusOfAll, type Work } from './status'
import { WorkOrderIndex } from './workOrderIndex'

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

export interface Part extends Work {
  id: string
  /** The `userId`. */
  principal: string
  remark: string
  voucher: string
  updateTime: string
  scores?: Scores
  reports: (Report & { by: string; at: string })[]
  transfers: { id: string; by: string; to: string; at: string }[]
}

/** One time that a work order is to be done. */
export interface Occurrence extends Content, Occasion {
  workOrderId: string
  hasLimit: 1 | 2
  isRepetition: 1 | 2
  /** How often the period has been changed for this occurrence alone. */
  cycleUpdateNum: number
  parts: Part[]
  /** Who marked it as a key point for themselves. */
  marks: string[]
  /** Everyone it ever concerned: the notices they got still open it. */
  readers: string[]
}

/** Why someone is told of a work order. */
const reasons = {
  created: { reminderType: 1, news: '新的工单' },
  added: { reminderType: 2, news: '新的工单' },
  dueSoon: { reminderType: 3, news: '工单即将到期' },
  overdue: { reminderType: 4, news: '工单已逾期' },
}

export const newPart = (principal: string): Part => ({
  id: newId(),
  principal,
  schedule: 0,
  remark: '',
  voucher: '',
  updateTime: '',
  reports: [],
  transfers: [],
})

export const peopleOf = (parts: Part[]) => parts.map(({ principal }) => principal)
export const isUntouched = (parts: Part[]) => parts.every(({ schedule }) => !schedule)
export const distinct = <T>(values: T[]) => [...new Set(values)]

/** Whose work it is now: the initiator, the principals and who gets a copy. */
export const concernedBy = ({ createId, carbon, parts }: Stored<Occurrence>) => [
  createId,
  ...carbon,
  ...peopleOf(parts),
]

/** The parts after one has gone to another principal, who has one part at the most. */
export function handedOver(parts: Part[], part: Part, to: string, by: string, at: string) {
  if (parts.some(({ principal }) => principal === to)) return parts.filter(each => each !== part)
  const transfers = [...part.transfers, { id: newId(), by, to, at }]
  return parts.map(each => (each === part ? { ...part, principal: to, transfers } : each))
}

export type Needs = Pick<Services, 'db' | 'people' | 'now' | 'agenda' | 'access'> & {
  chat: Pick<Services['chat'], 'notify' | 'friends'>
}

/** The occurrences of all work orders, with the reminders and lists that follow from them. */
export class Occurrences {
  private readonly records
  private readonly index

  constructor(private readonly services: Needs) {
    this.records = new Records<Occurrence>(services.db, 'work-order-occurrence')
    this.index = new WorkOrderIndex(services.db)
    services.agenda.on('work-order-due-soon', id => this.remindOpen(id, 'dueSoon'))
    services.agenda.on('work-order-overdue', id => this.remindOpen(id, 'overdue'))
  }

  get time() {
    return formatDate(this.services.now())
  }

  get = (id: string) => this.records.get(id)

  ofPart = (partId: string) => this.records.get(this.index.occurrenceOf(partId) ?? '')

  /** The oldest first. */
  ofOrder = (workOrderId: string) => this.index.occurrencesOf(workOrderId).map(id => this.records.get(id)!)

  /** Those of a work order whose time has not passed and that are not finished. */
  ahead(workOrderId: string) {
    const [today] = this.time.split(' ')
    return this.ofOrder(workOrderId).filter(
      ({ day, endTime, parts }) => (endTime ? endTime > this.time : day >= today) && statusOfAll(parts) < 3,
    )
  }

  page(me: string, query: Record<string, string>) {
    const { ids, total } = this.index.page(me, this.time, query)
    return { list: ids.map(id => this.records.get(id)!), total }
  }

  counts = (me: string, query: Record<string, string>) => this.index.counts(me, this.time, query)

  add(occurrence: Omit<Occurrence, 'readers'>, owner: { company: string; owner: string; at: number }) {
    const { id } = this.records.insert({ ...occurrence, readers: [] }, owner)
    this.change(id, {})
    return id
  }

  /** Changes the given fields. Who may read it, its lists and its reminders follow. */
  change(id: string, changes: Partial<Occurrence>) {
    const before = this.records.get(id)!
    const readers = distinct([...before.readers, ...concernedBy({ ...before, ...changes })])
    const occurrence = this.records.change(id, { ...changes, readers })!
    this.index.put(occurrence)
    this.planReminders(occurrence)
  }

  remove(id: string) {
    this.records.remove(id)
    this.index.remove(id)
    this.services.agenda.set('work-order-due-soon', id)
    this.services.agenda.set('work-order-overdue', id)
  }

  private planReminders(occurrence: Stored<Occurrence>) {
    const { agenda, now } = this.services
    const open = statusOfAll(occurrence.parts) < 3 && occurrence.endTime
    const later = (moment: Date | null) =>
      open && moment && moment.getTime() > now() ? moment.getTime() : undefined
    agenda.set('work-order-due-soon', occurrence.id, later(reminderTime(occurrence)))
    agenda.set('work-order-overdue', occurrence.id, later(timeToDate(occurrence.endTime)))
  }

  private remindOpen(id: string, reason: 'dueSoon' | 'overdue') {
    const occurrence = this.records.get(id)
    if (!occurrence) return
    const open = peopleOf(occurrence.parts.filter(({ closed }) => !closed))
    this.tell(id, reason, reason === 'overdue' ? [occurrence.createId, ...open] : open)
  }

  /** Sends a reminder to each of the people but the one whose doing it is. */
  tell(id: string, reason: keyof typeof reasons, userIds: string[], doer?: string) {
    const { people, chat } = this.services
    const { title, description, startTime, endTime } = this.records.get(id)!
    const { reminderType, news } = reasons[reason]
    const text = `${news}：${title}`
    const detailVo = { title, description, startTime, endTime }
    const data = JSON.stringify({ workOrderDetailId: id, detailVo, reminderType })
    for (const userId of distinct(userIds)) {
      const person = userId === doer ? undefined : people.user(userId)
      if (person) chat.notify({ to: person.userCode, description: 'workOrder_remind', data, text })
    }
  }
}
