import type {
  ScheduleRecord,
  TransferRecord,
  WorkOrder,
  WorkOrderDetail,
  WorkOrderPrincipal,
} from '../../src/api/records/workOrders'
import { formatDate, timeToDate } from '../../src/app/dates'
import { Refused } from '../answers'
import type { Chat } from '../chat/chat'
import { newId, Records, type Stored } from '../records'
import type { Services } from '../services'
import { reminderTime } from './reminders'
import { dayAfter, nextOccasion, occasionOfDay, type Occasion, type Schedule } from './repetition'
import { statusAt, statusOfAll, statusOfPart, type Work } from './status'
import { WorkOrderIndex } from './workOrderIndex'

interface Content {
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
  /** Who gets a copy. */
  carbon: string[]
}

/** What the form of a work order says. Its owner is the initiator. */
export interface Order extends Content, Schedule {
  principal: string[]
}

interface KeptOrder extends Order {
  /** The day on which the latest occurrence began. */
  lastDay: string
}

interface Part extends Work {
  id: string
  principal: string
  remark: string
  voucher: string
  updateTime: string
  scores?: Scores
  reports: { by: string; at: string; schedule: number; remark: string; voucher: string }[]
  transfers: { id: string; by: string; to: string; at: string }[]
}

export interface Occurrence extends Content, Occasion {
  workOrderId: string
  hasLimit: 1 | 2
  isRepetition: 1 | 2
  /** How often the period has been changed. */
  cycleUpdateNum: number
  parts: Part[]
  /** Who marked it as a key point for themselves. */
  marks: string[]
  /** Everyone it ever concerned: the notices they got still open it. */
  readers: string[]
}

type Scores = Required<Pick<WorkOrderPrincipal, 'qualityScore' | 'responseSpeed' | 'resourceful'>>

export interface Report {
  schedule: number
  remark: string
  voucher: string
}

export type Period = Pick<Occasion, 'startTime' | 'endTime'>

/** Why someone is told of a work order. */
const reasons = {
  created: { reminderType: 1, news: '新的工单' },
  added: { reminderType: 2, news: '新的工单' },
  dueSoon: { reminderType: 3, news: '工单即将到期' },
  overdue: { reminderType: 4, news: '工单已逾期' },
}

const newPart = (principal: string): Part => ({
  id: newId(),
  principal,
  schedule: 0,
  remark: '',
  voucher: '',
  updateTime: '',
  reports: [],
  transfers: [],
})

const peopleOf = (parts: Part[]) => parts.map(({ principal }) => principal)
const untouched = ({ parts }: Occurrence) => parts.every(({ schedule }) => !schedule)
const differs = (one: unknown, other: unknown) => JSON.stringify(one) !== JSON.stringify(other)
const distinct = <T>(values: T[]) => [...new Set(values)]

type Needs = Pick<Services, 'db' | 'people' | 'now' | 'agenda' | 'access'> & {
  chat: Pick<Chat, 'notify' | 'friends'>
}

/**
 * The company's work orders. A work order is written once and has an occurrence for each time it is to be
 * done; an occurrence has a part for each principal. Whoever asks is the first argument.
 */
export class WorkOrders {
  private readonly orders
  private readonly occurrences
  private readonly index

  constructor(private readonly services: Needs) {
    const { db, agenda, access } = services
    this.orders = new Records<KeptOrder>(db, 'work-order')
    this.occurrences = new Records<Occurrence>(db, 'work-order-occurrence')
    this.index = new WorkOrderIndex(db)
    access.add('workOrder', {
      find: id => this.occurrences.get(this.index.occurrenceOf(id) ?? id),
      read: ({ readers }, { userId }) => readers.includes(userId),
      change: ({ createId }, { userId }) => createId === userId,
    })
    agenda.on('work-order', (id, at) => this.repeat(id, at))
    agenda.on('work-order-due-soon', id => this.remindOpen(id, 'dueSoon'))
    agenda.on('work-order-overdue', id => this.remindOpen(id, 'overdue'))
  }

  private get time() {
    return formatDate(this.services.now())
  }

  // What people see

  get = (me: string, id: string) => this.show(me, this.find(me, id))

  private show(me: string, occurrence: Stored<Occurrence>): WorkOrderDetail {
    const { parts, marks, ...shown } = occurrence
    const initiator = this.services.people.user(occurrence.createId)
    return {
      workOrderDetailId: occurrence.id,
      workOrderId: shown.workOrderId,
      type: shown.type,
      title: shown.title,
      description: shown.description,
      attachment: shown.attachment,
      cooperativeFile: shown.cooperativeFile,
      startTime: shown.startTime,
      endTime: shown.endTime,
      hasLimit: shown.hasLimit,
      isRepetition: shown.isRepetition,
      isNeedVoucher: shown.isNeedVoucher,
      cycleUpdateNum: shown.cycleUpdateNum,
      isEmphasis: marks.includes(me) ? 2 : 1,
      status: statusAt(statusOfAll(parts), shown.endTime, this.time),
      initiator: occurrence.createId,
      initiatorNickName: initiator?.nickName ?? '',
      initiatorAvatar: initiator?.avatar ?? '',
      workOrderDetailPrincipalVos: parts.map(part => this.showPart(part, shown.endTime)),
    }
  }

  private showPart(part: Part, endTime: string): WorkOrderPrincipal {
    const person = this.services.people.user(part.principal)
    return {
      workOrderDetailPrincipalId: part.id,
      principal: part.principal,
      principalUserCode: person?.userCode ?? '',
      principalNickName: person?.nickName ?? '',
      principalAvatar: person?.avatar ?? '',
      status: statusAt(statusOfPart(part), endTime, this.time),
      schedule: part.schedule,
      voucher: part.voucher,
      remark: part.remark,
      updateTime: part.updateTime,
      ...part.scores,
    }
  }

  private find(me: string, id: string) {
    const occurrence = this.occurrences.get(id)
    if (!occurrence?.readers.includes(me)) throw new Refused('该工单不存在或您无权查看')
    return occurrence
  }

  list(me: string, query: Record<string, string>) {
    const { ids, total } = this.index.page(me, this.time, query)
    return { list: ids.map(id => this.show(me, this.occurrences.get(id)!)), total }
  }

  counts = (me: string, query: Record<string, string>) => this.index.counts(me, this.time, query)

  /** The work order as its form edits it. */
  order(me: string, id: string): WorkOrder {
    const { principal, carbon, skipDayOfWeek, ...order } = this.ownOrder(me, id)
    return {
      ...order,
      workOrderId: order.id,
      initiator: order.createId,
      status: 1,
      principal: principal.join(),
      skipDayOfWeek: skipDayOfWeek.join(),
      carbonList: carbon.map(userId => ({ carbon: userId })),
      workOrderStatisticsVos: this.occurrencesOf(id)
        .map(({ id: workOrderDetailId, startTime, endTime }) => ({ workOrderDetailId, startTime, endTime }))
        .reverse(),
    }
  }

  transfers(me: string, partId: string): TransferRecord[] {
    return this.part(me, partId)
      .part.transfers.map(({ id, by, to, at }) => ({
        workOrderDetailPrincipalTransferId: id,
        newNickName: this.nameOf(to),
        createNickname: this.nameOf(by),
        createTime: at,
      }))
      .reverse()
  }

  reports(me: string, partId: string): ScheduleRecord[] {
    return this.part(me, partId)
      .part.reports.map(({ by, at, ...report }) => ({ ...report, createBy: this.nameOf(by), createTime: at }))
      .reverse()
  }

  private nameOf = (userId: string) => this.services.people.user(userId)?.nickName ?? ''

  // Writing and changing work orders

  create(me: string, order: Order) {
    const { people, now } = this.services
    this.checkPeople(me, [...order.principal, ...order.carbon])
    if (order.isRepetition === 2 && !nextOccasion(order, new Date(now())))
      throw new Refused('按所选周期和重复规律没有派发日')
    const { companyId } = people.user(me)!
    const kept = this.orders.insert({ ...order, lastDay: '' }, { company: companyId, owner: me, at: now() })
    if (order.isRepetition === 2) this.plan(kept, now())
    else this.begin(kept, { ...order, day: formatDate(now(), 'YYYY-MM-DD') }, now())
    return kept.id
  }

  /**
   * Changes a work order from now on. Occurrences that someone has begun stay as they are, the other open ones
   * take over what was changed, so what was written for one of them alone lasts.
   */
  update(me: string, id: string, order: Order) {
    const before = this.ownOrder(me, id)
    const added = [...order.principal, ...order.carbon].filter(
      userId => ![...before.principal, ...before.carbon].includes(userId),
    )
    this.checkPeople(me, added)
    const after = this.orders.change(id, { ...order, type: before.type })!
    this.plan(after, this.services.now())
    for (const occurrence of this.openOccurrences(id)) {
      const changes: Partial<Occurrence> = {}
      for (const field of ['title', 'description', 'attachment', 'cooperativeFile', 'isNeedVoucher'] as const)
        if (differs(before[field], after[field])) Object.assign(changes, { [field]: after[field] })
      if (differs(before.carbon, after.carbon)) changes.carbon = after.carbon
      if (differs(before.principal, after.principal))
        changes.parts = after.principal.map(
          userId => occurrence.parts.find(part => part.principal === userId) ?? newPart(userId),
        )
      const occasion = !occurrence.cycleUpdateNum && occasionOfDay(after, occurrence.day)
      if (occasion) Object.assign(changes, occasion, { hasLimit: after.hasLimit })
      this.save(occurrence.id, changes)
      const newcomers = changes.parts?.filter(part => !occurrence.parts.includes(part)) ?? []
      this.tell(occurrence.id, 'added', peopleOf(newcomers), me)
    }
  }

  /** Changes the text and files of one occurrence, or with `permanent` of the work order. */
  edit(me: string, id: string, texts: Partial<Content>, permanent: boolean) {
    const occurrence = this.own(me, id)
    if (occurrence.type !== 3 || !untouched(occurrence)) throw new Refused('工单已有进度，不能编辑')
    this.save(id, texts)
    if (!permanent && occurrence.isRepetition === 2) return
    this.orders.change(occurrence.workOrderId, texts)
    for (const other of this.openOccurrences(occurrence.workOrderId)) this.save(other.id, texts)
  }

  /** Makes a work order of a flash note or a question. */
  convert(me: string, id: string, content: Partial<Content>, period: Period) {
    const occurrence = this.find(me, id)
    if (occurrence.type === 3) throw new Refused('该内容已是工单')
    const changes = { ...content, ...period, type: 3, hasLimit: 1 } as const
    this.save(id, changes)
    if (occurrence.isRepetition === 1) this.orders.change(occurrence.workOrderId, changes)
  }

  changePeriod(me: string, id: string, period: Period) {
    const { cycleUpdateNum, hasLimit, parts } = this.own(me, id)
    if (hasLimit === 2 || statusOfAll(parts) > 2) throw new Refused('该工单不能修改时间')
    if (cycleUpdateNum >= 2) throw new Refused('时间最多修改两次')
    this.save(id, { ...period, cycleUpdateNum: cycleUpdateNum + 1 })
  }

  mark(me: string, id: string, marked: boolean) {
    const marks = this.find(me, id).marks.filter(userId => userId !== me)
    this.save(id, { marks: marked ? [...marks, me] : marks })
  }

  remove(me: string, id: string) {
    const { isRepetition } = this.own(me, id)
    if (isRepetition === 1) this.removeOrder(me, id)
    else this.forget(id)
  }

  /** Removes the work order with everything that came of it. */
  removeOrder(me: string, occurrenceId: string) {
    const { workOrderId } = this.own(me, occurrenceId)
    for (const { id } of this.occurrencesOf(workOrderId)) this.forget(id)
    this.orders.remove(workOrderId)
    this.services.agenda.set('work-order', workOrderId)
  }

  private forget(id: string) {
    this.occurrences.remove(id)
    this.index.remove(id)
    this.services.agenda.set('work-order-due-soon', id)
    this.services.agenda.set('work-order-overdue', id)
  }

  // The principals and their work

  addPrincipals(me: string, id: string, userIds: string[]) {
    const { parts } = this.find(me, id)
    const added = distinct(userIds).filter(userId => !parts.some(({ principal }) => principal === userId))
    if (!added.length) throw new Refused('所选人员已是负责人')
    this.checkPeople(me, added)
    this.save(id, { parts: [...parts, ...added.map(newPart)] })
    this.tell(id, 'added', added, me)
  }

  removePrincipals(me: string, id: string, userIds: string[]) {
    const { parts } = this.own(me, id)
    this.save(id, { parts: parts.filter(({ principal }) => !userIds.includes(principal)) })
  }

  /** Hands a part to someone else; with `permanent` also what the work order brings from now on. */
  transfer(me: string, partId: string, to: string, permanent: boolean) {
    const { occurrence, part } = this.part(me, partId)
    const from = part.principal
    if (![occurrence.createId, from].includes(me)) throw new Refused('只有发起人和负责人可以转派')
    if (part.closed || occurrence.type === 2) throw new Refused('当前状态不能转派')
    this.checkPeople(me, [to])
    if (occurrence.parts.some(({ principal }) => principal === to)) throw new Refused('该人员已是负责人')
    const handOver = ({ id, parts }: Stored<Occurrence>) => {
      const known = parts.some(({ principal }) => principal === to)
      const transfer = { id: newId(), by: me, to, at: this.time }
      this.save(id, {
        parts: parts
          .filter(({ principal }) => !known || principal !== from)
          .map(each =>
            each.principal === from && !each.closed
              ? { ...each, principal: to, transfers: [...each.transfers, transfer] }
              : each,
          ),
      })
    }
    handOver(occurrence)
    if (!permanent || occurrence.isRepetition === 1) return
    const { workOrderId } = occurrence
    const principal = this.orders.get(workOrderId)!.principal.map(userId => (userId === from ? to : userId))
    this.orders.change(workOrderId, { principal: distinct(principal) })
    this.openOccurrences(workOrderId).forEach(handOver)
  }

  report(me: string, partId: string, report: Report) {
    const { occurrence, part } = this.part(me, partId)
    if (part.principal !== me) throw new Refused('只能更新自己的进度')
    if (part.closed || occurrence.type !== 3) throw new Refused('当前状态不能更新进度')
    if (occurrence.isNeedVoucher === 2 && !report.voucher) throw new Refused('请上传附件')
    this.changePart(occurrence, partId, {
      ...report,
      closed: report.schedule >= 100 ? 3 : undefined,
      updateTime: this.time,
      reports: [...part.reports, { ...report, by: me, at: this.time }],
    })
  }

  score(me: string, partId: string, scores: Scores) {
    const { occurrence, part } = this.ownPart(me, partId)
    if (part.closed !== 3) throw new Refused('只能复核已完成的工单')
    this.changePart(occurrence, partId, { closed: 4, scores })
  }

  cancel(me: string, partId: string) {
    const { occurrence, part } = this.ownPart(me, partId)
    if (part.closed) throw new Refused('当前状态不能取消')
    this.changePart(occurrence, partId, { closed: 5 })
  }

  private changePart({ id, parts }: Stored<Occurrence>, partId: string, changes: Partial<Part>) {
    this.save(id, { parts: parts.map(part => (part.id === partId ? { ...part, ...changes } : part)) })
  }

  // Rights

  /** For what only the initiator may do. */
  private own(me: string, id: string) {
    const occurrence = this.find(me, id)
    if (occurrence.createId !== me) throw new Refused('只有发起人可以操作')
    return occurrence
  }

  private ownOrder(me: string, id: string) {
    const order = this.orders.get(id)
    if (order?.createId !== me) throw new Refused('该工单不存在或您不是发起人')
    return order
  }

  private part(me: string, partId: string) {
    const occurrence = this.find(me, this.index.occurrenceOf(partId) ?? '')
    return { occurrence, part: occurrence.parts.find(({ id }) => id === partId)! }
  }

  private ownPart(me: string, partId: string) {
    this.own(me, this.index.occurrenceOf(partId) ?? '')
    return this.part(me, partId)
  }

  /** Work goes to colleagues, and to friends in other companies. */
  private checkPeople(me: string, userIds: string[]) {
    const { people, chat } = this.services
    const { companyId, userCode } = people.user(me)!
    for (const userId of distinct(userIds)) {
      const person = people.user(userId)
      if (person?.companyId !== companyId && !(person && chat.friends.areFriends(userCode, person.userCode)))
        throw new Refused('所选人员不在通讯录中')
    }
  }

  // What happens by itself

  /** Sets the time of the next occurrence: the beginning of its first day. */
  private plan(order: Stored<KeptOrder>, from: number) {
    if (order.isRepetition === 1) return
    let day = new Date(from)
    if (order.lastDay >= formatDate(day, 'YYYY-MM-DD')) day = dayAfter(timeToDate(order.lastDay)!)
    const next = nextOccasion(order, day)
    this.services.agenda.set('work-order', order.id, next && timeToDate(next.day)!.getTime())
  }

  private repeat(id: string, at: number) {
    const order = this.orders.get(id)
    const occasion = order && nextOccasion(order, new Date(at))
    if (!occasion) return
    this.begin(order, occasion, at)
    this.plan(this.orders.change(id, { lastDay: occasion.day })!, at)
  }

  private begin(order: Stored<KeptOrder>, { day, startTime, endTime }: Occasion, at: number) {
    const { type, title, description, attachment, cooperativeFile, isNeedVoucher, carbon } = order
    const occurrence = this.occurrences.insert(
      {
        ...{ type, title, description, attachment, cooperativeFile, isNeedVoucher, carbon },
        workOrderId: order.id,
        hasLimit: order.hasLimit,
        isRepetition: order.isRepetition,
        ...{ day, startTime, endTime },
        cycleUpdateNum: 0,
        parts: distinct(order.principal).map(newPart),
        marks: [],
        readers: [],
      },
      { company: order.companyId, owner: order.createId, at },
    )
    // Its readers, lists and reminders follow from what is in it.
    this.save(occurrence.id, {})
    // Whoever has just written a work order knows of it.
    const writer = day === formatDate(order.createdAt, 'YYYY-MM-DD') ? order.createId : undefined
    this.tell(occurrence.id, 'created', [...order.principal, ...order.carbon], writer)
  }

  private occurrencesOf = (workOrderId: string) =>
    this.index.occurrencesOf(workOrderId).map(id => this.occurrences.get(id)!)

  /** Those that nobody has begun. */
  private openOccurrences = (workOrderId: string) =>
    this.occurrencesOf(workOrderId).filter(
      occurrence => untouched(occurrence) && statusOfAll(occurrence.parts) < 3,
    )

  private save(id: string, changes: Partial<Occurrence>) {
    const { readers, createId, carbon, parts } = this.occurrences.get(id)!
    const concerned = [createId, ...(changes.carbon ?? carbon), ...peopleOf(changes.parts ?? parts)]
    const occurrence = this.occurrences.change(id, {
      ...changes,
      readers: distinct([...readers, ...concerned]),
    })!
    this.index.put(occurrence)

    const { agenda, now } = this.services
    const open = statusOfAll(occurrence.parts) < 3 && occurrence.endTime
    const later = (moment: Date | null) =>
      open && moment && moment.getTime() > now() ? moment.getTime() : undefined
    agenda.set('work-order-due-soon', id, later(reminderTime(occurrence)))
    agenda.set('work-order-overdue', id, later(timeToDate(occurrence.endTime)))
  }

  private remindOpen(id: string, reason: 'dueSoon' | 'overdue') {
    const occurrence = this.occurrences.get(id)
    if (!occurrence) return
    const open = peopleOf(occurrence.parts.filter(({ closed }) => !closed))
    this.tell(id, reason, reason === 'overdue' ? [occurrence.createId, ...open] : open)
  }

  /** Sends the reminder to each of the people but the one who knows: who has just done it. */
  private tell(id: string, reason: keyof typeof reasons, userIds: string[], doer?: string) {
    const { people, chat } = this.services
    const { title, description, startTime, endTime } = this.occurrences.get(id)!
    const { reminderType, news } = reasons[reason]
    const text = `${news}：${title}`
    const data = JSON.stringify({
      workOrderDetailId: id,
      detailVo: { title, description, startTime, endTime },
      reminderType,
    })
    for (const userId of distinct(userIds)) {
      const person = userId === doer ? undefined : people.user(userId)
      if (person) chat.notify({ to: person.userCode, description: 'workOrder_remind', data, text })
    }
  }
}
