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

/** The form of a work order. `createId` of the stored record is the initiator. */
export interface WorkOrderForm extends Content, Schedule {
  principal: string[]
}

interface StoredWorkOrder extends WorkOrderForm {
  /** Latest day whose occurrence was created or skipped. In the future if the first occurrence was created early. */
  lastDay: string
  /** Planned day of a first occurrence that was started or changed earlier. That day gets no other one. */
  begunEarly?: string
  /** No occurrence is created on this day, since an earlier one is still underway. */
  covered?: string
}

/** Whether the occurrence has no progress, and still the period and type of its work order. */
const isUnchanged = ({ parts, cycleUpdateNum, type }: Occurrence, order: WorkOrderForm) =>
  !cycleUpdateNum && type === order.type && hasNoProgress(parts)

function without(ids: string[], excludedIds: string[]) {
  const excluded = new Set(excludedIds)
  return ids.filter(id => !excluded.has(id))
}

/** Stores work orders. Each has one occurrence, or one for each repetition. */
export class Series {
  readonly orders

  constructor(
    private readonly services: Services,
    private readonly occurrences: Occurrences,
  ) {
    this.orders = new Records<StoredWorkOrder>(services.db, 'work-order', { isUnlimited: true })
    services.jobQueue.on('work-order', (id, at) => this.repeat(id, at))
  }

  getForm(myId: string, id: string): WorkOrder {
    const { principal, carbon, skipDayOfWeek, ...order } = this.findOwn(myId, id)
    const { people } = this.services
    return {
      ...order,
      workOrderId: order.id,
      initiator: order.createId,
      status: 1,
      principal: principal.join(),
      names: Object.fromEntries(
        people.idsHiddenFrom(myId, principal).map(userId => [userId, people.nameOf(userId)]),
      ),
      skipDayOfWeek: skipDayOfWeek.join(),
      carbonList: carbon.map(userId => ({ carbon: userId })),
      workOrderStatisticsVos: this.occurrences
        .listOfOrder(id)
        .map(({ id: workOrderDetailId, startTime, endTime }) => ({ workOrderDetailId, startTime, endTime }))
        .reverse(),
    }
  }

  private findOwn(myId: string, id: string) {
    const order = this.orders.get(id)
    if (order?.createId !== myId) throw new Refused('该工单不存在或您不是发起人')
    return order
  }

  create(myId: string, order: WorkOrderForm) {
    this.checkPeople(myId, [...order.principal, ...order.carbon])
    const createdAt = this.services.now()
    const firstTime = this.firstOccurrenceTime(order, createdAt)
    const { companyId } = this.services.people.user(myId)!
    const saved = this.orders.insert(
      { ...order, lastDay: firstTime.day },
      { companyId, ownerId: myId, createdAt },
    )
    this.createOccurrence(saved, firstTime, createdAt, myId)
    this.scheduleNext(saved, createdAt)
    return saved.id
  }

  private firstOccurrenceTime(order: WorkOrderForm, now: number): OccurrenceTime {
    if (order.isRepetition === 1) return { ...order, day: formatDate(now, 'YYYY-MM-DD') }
    const firstTime = nextOccurrenceTime(order, new Date(now))
    if (!firstTime) throw new Refused('所选周期内没有派发日，请修改周期或重复规律')
    return firstTime
  }

  /**
   * Changes a work order and its open occurrences, which keep added assignees, transfers and progress. Texts and
   * periods only change if nobody has started. Overdue occurrences only get the new texts.
   */
  update(myId: string, id: string, order: WorkOrderForm) {
    const before = this.findOwn(myId, id)
    const { type, isRepetition } = before
    const after = { ...order, type, isRepetition }
    // Cancelled occurrences don't count: the new rule may create another one in the same week or month.
    const current = this.occurrences.listCurrent(id).filter(({ status }) => status !== 5)
    const ahead = current.filter(isUnfinished)
    const now = this.services.now()
    const today = formatDate(now, 'YYYY-MM-DD')
    // If this week's occurrence began on Monday and the new rule begins on Wednesdays, there must not be a second one
    // this week.
    const next =
      after.timeType > 1 && after.timeType === before.timeType && nextOccurrenceTime(after, new Date(now))
    const underway =
      next &&
      current.find(
        ({ day, startTime, endTime, cycleUpdateNum }) =>
          startTime < next.endTime &&
          next.startTime < endTime &&
          // An extended period doesn't cover the next week or month, which gets its own occurrence.
          (!cycleUpdateNum || next.day < nextCycleStart(after, day)) &&
          !occurrenceTimeOn(after, day, day),
      )
    // The first occurrence may be created before its day, and then moves to the first day of the new rule.
    const first = ahead.find(each => (each.day > today || each === underway) && isUnchanged(each, before))
    const covered = underway && underway !== first ? next.day : undefined
    this.rewrite(myId, id, { ...after, covered }, ahead, first)
  }

  /** Refuses once the work order was started, cancelled, converted, rescheduled or repeated. */
  resubmit(myId: string, id: string, order: WorkOrderForm) {
    const before = this.findOwn(myId, id)
    const [first, ...later] = this.occurrences.listOfOrder(id)
    if (!first || later.length || !isUnchanged(first, before) || first.parts.some(({ closed }) => closed))
      throw savedAlready()
    this.rewrite(myId, id, order, [first], first)
    const { type, isRepetition } = order
    const revised = this.occurrences.change(first.id, { type, isRepetition })!
    this.occurrences.notify(revised, 'added', without(order.carbon, before.carbon), myId)
  }

  private rewrite(
    myId: string,
    id: string,
    order: WorkOrderForm & Pick<StoredWorkOrder, 'covered'>,
    occurrences: Stored<Occurrence>[],
    first?: Stored<Occurrence>,
  ) {
    const before = this.findOwn(myId, id)
    const joinedIds = without(order.principal, before.principal)
    const leftIds = new Set(without(before.principal, order.principal))
    this.checkPeople(myId, [...joinedIds, ...without(order.carbon, before.carbon)])
    const now = this.services.now()
    const firstTime = first && this.firstOccurrenceTime(order, now)
    const isBegunEarly = !firstTime && before.lastDay > formatDate(now, 'YYYY-MM-DD')
    const after = this.orders.change(id, {
      ...order,
      ...(isBegunEarly
        ? { lastDay: '', begunEarly: before.lastDay }
        : firstTime && { lastDay: firstTime.day }),
    })!
    this.scheduleNext(after, now)

    for (const occurrence of occurrences) {
      const { day, parts } = occurrence
      const staying = parts.filter(({ principal, schedule }) => schedule || !leftIds.has(principal))
      const changes: Partial<Occurrence> = {
        parts: [...staying, ...newParts(occurrence.id, without(joinedIds, principalIdsOf(staying)))],
        carbon: after.carbon,
      }
      const time =
        occurrence === first
          ? firstTime
          : isUnchanged(occurrence, before) && occurrenceTimeOn(after, day, this.occurrences.time)
      if (time) {
        const { day, startTime, endTime } = time
        Object.assign(changes, { day, startTime, endTime, hasLimit: after.hasLimit })
      }
      this.occurrences.change(occurrence, changes, myId, true)
    }
    // Texts change last, so that messages about the other changes contain the old title.
    const texts: Partial<Content> = {}
    for (const field of ['title', 'description', 'attachment', 'cooperativeFile', 'isNeedVoucher'] as const)
      if (before[field] !== after[field]) Object.assign(texts, { [field]: after[field] })
    this.edit(id, texts)
    const newest = occurrences.at(-1)
    if (newest) this.occurrences.notify(this.occurrences.get(newest.id)!, 'added', joinedIds, myId)
  }

  change = (id: string, fields: Partial<WorkOrderForm>) => this.orders.change(id, fields)

  /** Changes texts and files, also in open occurrences without progress. */
  edit(id: string, texts: Partial<Content>) {
    this.orders.change(id, texts)
    for (const occurrence of this.occurrences.listOfOrder(id))
      if (hasNoProgress(occurrence.parts) && isUnfinished(occurrence))
        this.occurrences.change(occurrence, texts)
  }

  /** Replaces an assignee in future occurrences, and in current ones this person hasn't started. */
  handOver(id: string, fromId: string, recipientId: string, changerId: string) {
    const { principal } = this.orders.get(id)!
    if (!principal.includes(fromId)) return
    this.orders.change(id, {
      principal: distinct(principal.map(userId => (userId === fromId ? recipientId : userId))),
    })
    for (const occurrence of this.occurrences.listUnfinished(id)) {
      const { parts } = occurrence
      const part = parts.find(each => each.principal === fromId && !each.schedule && !each.closed)
      if (part)
        this.occurrences.change(
          occurrence,
          { parts: transferPart(parts, part, recipientId, changerId, this.occurrences.time) },
          changerId,
          true,
        )
    }
  }

  /** Deletes the work order, but not its occurrences. */
  remove(id: string) {
    this.orders.remove(id)
    this.services.jobQueue.schedule('work-order', id)
  }

  /** Refuses people who are neither colleagues nor friends. */
  checkPeople(myId: string, userIds: string[]) {
    const { people, chat } = this.services
    const { userCode } = people.user(myId)!
    const isFriend = (userId: string) => {
      const friendCode = people.user(userId)?.userCode
      return !!friendCode && people.isActive(friendCode) && chat.friends.areFriends(userCode, friendCode)
    }
    const others = distinct(userIds).filter(userId => userId !== myId)
    if (!people.idsHiddenFrom(myId, others).every(isFriend)) throw new Refused('所选人员不在通讯录中')
  }

  /** Schedules the next occurrence for the beginning of its first day. */
  private scheduleNext(order: Stored<StoredWorkOrder>, from: number) {
    let day = new Date(from)
    if (order.lastDay >= formatDate(day, 'YYYY-MM-DD')) day = midnightAfter(timeToDate(order.lastDay)!)
    const next = order.isRepetition === 2 ? nextOccurrenceTime(order, day) : undefined
    this.services.jobQueue.schedule('work-order', order.id, next && timeToDate(next.day)!.getTime())
  }

  private repeat(id: string, at: number) {
    const order = this.orders.get(id)
    const time = order && nextOccurrenceTime(order, new Date(at))
    if (!time) return
    if (![order.begunEarly, order.covered].includes(time.day)) this.createOccurrence(order, time, at)
    this.scheduleNext(this.orders.change(id, { lastDay: time.day })!, at)
  }

  private createOccurrence(
    order: Stored<StoredWorkOrder>,
    { day, startTime, endTime }: OccurrenceTime,
    createdAt: number,
    writerId?: string,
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
    this.occurrences.notify(occurrence, 'created', [...order.principal, ...order.carbon], writerId)
  }
}
