import type { WorkOrder } from '../../src/api/records/workOrders'
import { formatDate, timeToDate } from '../../src/app/formatting/dates'
import { Refused, savedAlready } from '../http/responses'
import { Records, type Stored } from '../storage/records'
import type { Services } from '../services'
import {
  distinct,
  transferPart,
  isUnfinished,
  hasNoProgress,
  newParts,
  principalIdsOf,
  type Content,
  type Occurrence,
  type Occurrences,
} from './occurrences'
import {
  midnightAfter,
  nextOccurrenceTime,
  nextCycleStart,
  occurrenceTimeOn,
  type OccurrenceTime,
  type Schedule,
} from './repetition'

/** What the form of a work order says. Its owner is the initiator. */
export interface WorkOrderForm extends Content, Schedule {
  principal: string[]
}

interface StoredWorkOrder extends WorkOrderForm {
  /** The day of the latest occurrence. The first comes with the work order, before its day. */
  lastDay: string
  /** The day of the first one, where somebody had begun it when the rule changed: the new rule brings others before it. */
  begunEarly?: string
  /** A day that the rule brings no more: somebody has begun what is underway over it, or it has a period of its own. */
  covered?: string
}

/** Nobody has begun it, nor given it a period of its own: a note also gets one when it is made a work order. */
const follows = ({ parts, cycleUpdateNum, type }: Occurrence, order: WorkOrderForm) =>
  !cycleUpdateNum && type === order.type && hasNoProgress(parts)

function without(all: string[], some: string[]) {
  const left = new Set(some)
  return all.filter(one => !left.has(one))
}

/** The work orders as they were written. Each brings one occurrence, or one for each time it repeats. */
export class Series {
  readonly orders

  constructor(
    private readonly services: Services,
    private readonly occurrences: Occurrences,
  ) {
    this.orders = new Records<StoredWorkOrder>(services.db, 'work-order', { isUnlimited: true })
    services.jobQueue.on('work-order', (id, at) => this.repeat(id, at))
  }

  /** The work order as its form edits it. */
  getForm(me: string, id: string): WorkOrder {
    const { principal, carbon, skipDayOfWeek, ...order } = this.own(me, id)
    const { people } = this.services
    return {
      ...order,
      workOrderId: order.id,
      initiator: order.createId,
      status: 1,
      principal: principal.join(),
      names: Object.fromEntries(
        people.idsHiddenFrom(me, principal).map(userId => [userId, people.nameOf(userId)]),
      ),
      skipDayOfWeek: skipDayOfWeek.join(),
      carbonList: carbon.map(userId => ({ carbon: userId })),
      workOrderStatisticsVos: this.occurrences
        .listOfOrder(id)
        .map(({ id: workOrderDetailId, startTime, endTime }) => ({ workOrderDetailId, startTime, endTime }))
        .reverse(),
    }
  }

  private own(me: string, id: string) {
    const order = this.orders.get(id)
    if (order?.createId !== me) throw new Refused('该工单不存在或您不是发起人')
    return order
  }

  create(me: string, order: WorkOrderForm) {
    this.checkPeople(me, [...order.principal, ...order.carbon])
    const createdAt = this.services.now()
    const first = this.firstOccasion(order, createdAt)
    const { companyId } = this.services.people.user(me)!
    const kept = this.orders.insert({ ...order, lastDay: first.day }, { companyId, ownerId: me, createdAt })
    this.begin(kept, first, createdAt, me)
    this.plan(kept, createdAt)
    return kept.id
  }

  private firstOccasion(order: WorkOrderForm, now: number): OccurrenceTime {
    if (order.isRepetition === 1) return { ...order, day: formatDate(now, 'YYYY-MM-DD') }
    const first = nextOccurrenceTime(order, new Date(now))
    if (!first) throw new Refused('按所选周期和重复规律没有派发日')
    return first
  }

  /**
   * Changes a work order from now on. What lies ahead follows in what was changed, and keeps what holds for
   * one day alone: who was added, took over or has begun, and a period of its own.
   */
  update(me: string, id: string, order: WorkOrderForm) {
    const before = this.own(me, id)
    const { type, isRepetition } = before
    const after = { ...order, type, isRepetition }
    // A week that was cancelled may come on its new day.
    const current = this.occurrences.current(id).filter(({ status }) => status !== 5)
    const ahead = current.filter(isUnfinished)
    const now = this.services.now()
    const today = formatDate(now, 'YYYY-MM-DD')
    // A week that is underway from Monday on would come a second time when its series now begins on Wednesdays.
    const next =
      after.timeType > 1 && after.timeType === before.timeType && nextOccurrenceTime(after, new Date(now))
    const running =
      next &&
      current.find(
        ({ day, startTime, endTime, cycleUpdateNum }) =>
          startTime < next.endTime &&
          next.startTime < endTime &&
          // A week that was given more days is still one week: the next one comes too.
          (!cycleUpdateNum || next.day < nextCycleStart(after, day)) &&
          !occurrenceTimeOn(after, day, day),
      )
    // The first one stands in the lists before its day: it goes to the first day of the new rule.
    const first = ahead.find(each => (each.day > today || each === running) && follows(each, before))
    const covered = running && running !== first ? next.day : undefined
    this.rewrite(me, id, { ...after, covered }, ahead, first)
  }

  /** Its writer has changed the form before they heard that it was saved. */
  resubmit(me: string, id: string, order: WorkOrderForm) {
    const before = this.own(me, id)
    const [first, ...later] = this.occurrences.listOfOrder(id)
    if (!first || later.length || !follows(first, before) || first.parts.some(({ closed }) => closed))
      throw savedAlready()
    this.rewrite(me, id, order, [first], first)
    const { type, isRepetition } = order
    const revised = this.occurrences.change(first.id, { type, isRepetition })!
    this.occurrences.tell(revised, 'added', without(order.carbon, before.carbon), me)
  }

  private rewrite(
    me: string,
    id: string,
    order: WorkOrderForm & Pick<StoredWorkOrder, 'covered'>,
    occurrences: Stored<Occurrence>[],
    first?: Stored<Occurrence>,
  ) {
    const before = this.own(me, id)
    const joined = without(order.principal, before.principal)
    const left = new Set(without(before.principal, order.principal))
    this.checkPeople(me, [...joined, ...without(order.carbon, before.carbon)])
    const now = this.services.now()
    const start = first && this.firstOccasion(order, now)
    const isBegunEarly = !start && before.lastDay > formatDate(now, 'YYYY-MM-DD')
    const after = this.orders.change(id, {
      ...order,
      ...(isBegunEarly ? { lastDay: '', begunEarly: before.lastDay } : start && { lastDay: start.day }),
    })!
    this.plan(after, now)

    for (const occurrence of occurrences) {
      const { day, parts } = occurrence
      const staying = parts.filter(({ principal, schedule }) => schedule || !left.has(principal))
      const changes: Partial<Occurrence> = {
        parts: [...staying, ...newParts(occurrence.id, without(joined, principalIdsOf(staying)))],
        carbon: after.carbon,
      }
      const occasion =
        occurrence === first
          ? start
          : follows(occurrence, before) && occurrenceTimeOn(after, day, this.occurrences.time)
      if (occasion) {
        const { day, startTime, endTime } = occasion
        Object.assign(changes, { day, startTime, endTime, hasLimit: after.hasLimit })
      }
      this.occurrences.change(occurrence, changes, me, true)
    }
    // Whoever is told of a change knows the former title.
    const texts: Partial<Content> = {}
    for (const field of ['title', 'description', 'attachment', 'cooperativeFile', 'isNeedVoucher'] as const)
      if (before[field] !== after[field]) Object.assign(texts, { [field]: after[field] })
    this.edit(id, texts)
    const newest = occurrences.at(-1)
    if (newest) this.occurrences.tell(this.occurrences.get(newest.id)!, 'added', joined, me)
  }

  change = (id: string, fields: Partial<WorkOrderForm>) => this.orders.change(id, fields)

  /** Changes text and files, also of the open occurrences that nobody has begun. */
  edit(id: string, texts: Partial<Content>) {
    this.orders.change(id, texts)
    for (const occurrence of this.occurrences.listOfOrder(id))
      if (hasNoProgress(occurrence.parts) && isUnfinished(occurrence))
        this.occurrences.change(occurrence, texts)
  }

  /** Gives someone else what one principal has to do from now on, but for the parts that they have begun. */
  handOver(id: string, from: string, to: string, by: string) {
    const { principal } = this.orders.get(id)!
    if (!principal.includes(from)) return
    this.orders.change(id, { principal: distinct(principal.map(userId => (userId === from ? to : userId))) })
    for (const occurrence of this.occurrences.ahead(id)) {
      const { parts } = occurrence
      const part = parts.find(each => each.principal === from && !each.schedule && !each.closed)
      if (part)
        this.occurrences.change(
          occurrence,
          { parts: transferPart(parts, part, to, by, this.occurrences.time) },
          by,
          true,
        )
    }
  }

  /** Brings no more occurrences. */
  remove(id: string) {
    this.orders.remove(id)
    this.services.jobQueue.schedule('work-order', id)
  }

  /** Work goes to colleagues, and to friends outside the company. */
  checkPeople(me: string, userIds: string[]) {
    const { people, chat } = this.services
    const { userCode } = people.user(me)!
    const isFriend = (userId: string) => {
      const friend = people.user(userId)?.userCode
      return !!friend && people.isActive(friend) && chat.friends.areFriends(userCode, friend)
    }
    const others = distinct(userIds).filter(userId => userId !== me)
    if (!people.idsHiddenFrom(me, others).every(isFriend)) throw new Refused('所选人员不在通讯录中')
  }

  /** Sets the time of the next occurrence: the beginning of its first day. */
  private plan(order: Stored<StoredWorkOrder>, from: number) {
    let day = new Date(from)
    if (order.lastDay >= formatDate(day, 'YYYY-MM-DD')) day = midnightAfter(timeToDate(order.lastDay)!)
    const next = order.isRepetition === 2 ? nextOccurrenceTime(order, day) : undefined
    this.services.jobQueue.schedule('work-order', order.id, next && timeToDate(next.day)!.getTime())
  }

  private repeat(id: string, at: number) {
    const order = this.orders.get(id)
    const occasion = order && nextOccurrenceTime(order, new Date(at))
    if (!occasion) return
    if (![order.begunEarly, order.covered].includes(occasion.day)) this.begin(order, occasion, at)
    this.plan(this.orders.change(id, { lastDay: occasion.day })!, at)
  }

  private begin(
    order: Stored<StoredWorkOrder>,
    { day, startTime, endTime }: OccurrenceTime,
    createdAt: number,
    writer?: string,
  ) {
    const occurrence = this.occurrences.add(
      {
        workOrderId: order.id,
        type: order.type,
        title: order.title,
        description: order.description,
        attachment: order.attachment,
        cooperativeFile: order.cooperativeFile,
        isNeedVoucher: order.isNeedVoucher,
        carbon: order.carbon,
        hasLimit: order.hasLimit,
        isRepetition: order.isRepetition,
        day,
        startTime,
        endTime,
        cycleUpdateNum: 0,
        marks: [],
      },
      distinct(order.principal),
      { companyId: order.companyId, ownerId: order.createId, createdAt },
    )
    this.occurrences.tell(occurrence, 'created', [...order.principal, ...order.carbon], writer)
  }
}
