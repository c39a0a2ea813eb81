import type { SessionUser } from '../../src/api/records/session'
import type { ScheduleRecord, TransferRecord, WorkOrderDetail } from '../../src/api/records/workOrders'
import {
  workOrderActions,
  partActions,
  statusTabs,
  type WorkOrderAction,
  type PartAction,
} from '../../src/features/work-orders/rules'
import { labelOf } from '../../src/app/formatting/values'
import type { SendType } from '../../src/chat/noticeKinds'
import { Refused, savedAlready } from '../http/responses'
import type { PageQuery, Stored } from '../storage/records'
import { textOfHtml } from '../../src/app/formatting/textOfHtml'
import { excerptOf, periodText } from '../texts'
import { defineDomain, type Services } from '../services'
import { inheritWorkOrders } from './inheritWorkOrders'
import {
  involvedIds,
  distinct,
  openPrincipalIds,
  transferPart,
  hasNoProgress,
  canReadWorkOrder,
  newParts,
  Occurrences,
  principalIdsOf,
  type Content,
  type Occurrence,
  type Part,
  type Report,
  type Scores,
  type Search,
} from './occurrences'
import type { OccurrenceTime } from './repetition'
import { Series } from './series'

export type Period = Pick<OccurrenceTime, 'startTime' | 'endTime'>

const gone = () => new Refused('该工单不存在或您无权查看')
const notAllowed = () => new Refused('您没有权限，或工单已有变化，请刷新后重试')

/** So many principals of a work order stand in a list. */
const partsInList = 50

/** What people see of the company's work orders, and what they do with them. Whoever asks is the first argument. */
export class WorkOrders {
  readonly series
  readonly occurrences

  constructor(private readonly services: Services) {
    this.occurrences = new Occurrences(services)
    this.series = new Series(services, this.occurrences)
    services.access.add('workOrder', {
      find: id => this.occurrences.findByPart(id),
      read: (occurrence, { userId }) => canReadWorkOrder(occurrence, userId),
      change: ({ createId }, { userId }) => createId === userId,
      comment: (occurrence, { userId }) => involvedIds(occurrence).includes(userId),
      name: () => '工单',
    })
    services.search.add('工单', {
      records: this.occurrences.records,
      readable: ({ userId }) => ({ people: { person: userId } }),
      dayField: 'endTime',
      firstDayField: 'startTime',
      state: { field: 'status', nameOf: status => labelOf(statusTabs, status) },
      show: this.describe,
    })
    inheritWorkOrders(services, this.occurrences, this.series)
  }

  get(me: string, id: string) {
    const occurrence = this.find(me, id)
    return this.show(me, occurrence, this.usersIn(occurrence))
  }

  /** For a card in a chat: it tells by the first principal and by whether there are others if time still runs. */
  getInShort(me: string, id: string) {
    const occurrence = this.find(me, id)
    return this.showInShort(me, occurrence, occurrence.parts.slice(0, 2))
  }

  /** Of the principals, who can be thousands, a list holds the first and the user, with what its cards read. */
  list = (me: string, search: Search & PageQuery) =>
    this.occurrences.page(me, search, occurrence => {
      const parts = occurrence.parts.filter(({ principal }, index) => index < partsInList || principal === me)
      const shown = this.showInShort(me, occurrence, parts)
      for (const part of shown.workOrderDetailPrincipalVos) {
        for (const field of ['remark', 'updateTime', 'qualityScore', 'responseSpeed', 'resourceful'] as const)
          delete part[field]
        if (part.principal !== me) delete part.voucher
      }
      return shown
    })

  /** For questions. */
  describe = ({ createId, parts, startTime, endTime, description }: Stored<Occurrence>) => ({
    facts: {
      时间: periodText(startTime, endTime),
      发起人: [createId],
      负责人: principalIdsOf(parts),
      待处理人: principalIdsOf(parts.filter(({ closed }) => !closed)),
    },
    content: textOfHtml(description),
  })

  counts = (me: string, search: Search) => this.occurrences.counts(me, search)

  transfers(me: string, partId: string): TransferRecord[] {
    const { transfers = [] } = this.findPart(me, partId).part
    return transfers.toReversed().map(({ id, by, to, at }) => ({
      workOrderDetailPrincipalTransferId: id,
      newNickName: this.services.people.nameOf(to),
      createNickname: this.services.people.nameOf(by),
      createTime: at,
    }))
  }

  reports(me: string, partId: string): ScheduleRecord[] {
    const { reports = [] } = this.findPart(me, partId).part
    return reports.toReversed().map(({ by, at, ...report }) => ({
      ...report,
      createBy: this.services.people.nameOf(by),
      createTime: at,
    }))
  }

  private usersIn = ({ createId, parts }: Stored<Occurrence>) =>
    this.services.people.usersById([createId, ...principalIdsOf(parts)])

  /** Rights are asked for without the names. */
  private show(
    me: string,
    occurrence: Stored<Occurrence>,
    people = new Map<string, SessionUser>(),
  ): WorkOrderDetail {
    const { id, createId, parts, endTime } = occurrence
    const { time } = this.occurrences
    const initiator = people.get(createId)
    return {
      workOrderDetailId: id,
      workOrderId: occurrence.workOrderId,
      type: occurrence.type,
      title: occurrence.title,
      description: occurrence.description,
      attachment: occurrence.attachment,
      cooperativeFile: occurrence.cooperativeFile,
      startTime: occurrence.startTime,
      endTime,
      hasLimit: occurrence.hasLimit,
      isRepetition: occurrence.isRepetition,
      isNeedVoucher: occurrence.isNeedVoucher,
      cycleUpdateNum: occurrence.cycleUpdateNum,
      isEmphasis: occurrence.marks.includes(me) ? 2 : 1,
      status: occurrence.status,
      initiator: createId,
      initiatorNickName: initiator?.nickName ?? '',
      initiatorAvatar: initiator?.avatar ?? '',
      readOnly: !involvedIds(occurrence).includes(me),
      workOrderDetailPrincipalVos: parts.map(part => ({
        workOrderDetailPrincipalId: part.id,
        principal: part.principal,
        principalUserCode: people.get(part.principal)?.userCode ?? '',
        principalNickName: people.get(part.principal)?.nickName ?? '',
        principalAvatar: people.get(part.principal)?.avatar ?? '',
        status: this.occurrences.statusOf(part, endTime, time),
        schedule: part.schedule,
        voucher: part.voucher,
        remark: part.remark,
        updateTime: part.updateTime,
        ...part.scores,
      })),
    }
  }

  /** With some of the principals, and the beginning of the text. */
  private showInShort(me: string, occurrence: Stored<Occurrence>, parts: Part[]) {
    const shown = { ...occurrence, parts }
    return {
      ...this.show(me, shown, this.usersIn(shown)),
      description: excerptOf(occurrence.description),
      readOnly: !involvedIds(occurrence).includes(me),
      principalCount: occurrence.parts.length,
    }
  }

  private find(me: string, id: string) {
    const occurrence = this.occurrences.get(id)
    if (!occurrence || !canReadWorkOrder(occurrence, me)) throw gone()
    return occurrence
  }

  private findPart(me: string, partId: string) {
    const occurrence = this.occurrences.findByPart(partId)
    const part = occurrence?.parts.find(({ id }) => id === partId)
    // The id of a person finds an occurrence too.
    if (!occurrence || !part || !canReadWorkOrder(occurrence, me)) throw gone()
    return { occurrence, part }
  }

  /** The occurrence, if the user's phone offers them the action on it. */
  private allow(me: string, id: string, action: WorkOrderAction) {
    const occurrence = this.find(me, id)
    if (!workOrderActions(this.show(me, occurrence), me).includes(action)) throw notAllowed()
    return occurrence
  }

  private allowPart(me: string, partId: string, action: PartAction) {
    const { occurrence, part } = this.findPart(me, partId)
    const order = this.show(me, occurrence)
    const shown = order.workOrderDetailPrincipalVos.find(each => each.workOrderDetailPrincipalId === partId)!
    if (!partActions(order, shown, me).includes(action)) throw notAllowed()
    return { occurrence, part }
  }

  /** Works out the status and the lists of work orders that an earlier version has stored. */
  refreshAll = () => this.occurrences.refreshAll()

  /** Changes the text and files of one occurrence, or with `permanent` of the work order. */
  edit(me: string, id: string, texts: Partial<Content>, permanent: boolean) {
    const occurrence = this.allow(me, id, 'edit')
    this.occurrences.change(occurrence, texts)
    if (permanent || occurrence.isRepetition === 1) this.series.edit(occurrence.workOrderId, texts)
  }

  /** What the user has just changed and, since the answer got lost, changes again: until somebody has begun. */
  private justChanged(me: string, id: string) {
    const occurrence = this.occurrences.get(id)
    if (!occurrence || !canReadWorkOrder(occurrence, me) || !hasNoProgress(occurrence.parts))
      throw savedAlready()
    return occurrence
  }

  /** Makes a work order of a flash note or a question. */
  convert(me: string, id: string, period: Period, isAgain = false) {
    const occurrence = isAgain ? this.justChanged(me, id) : this.allow(me, id, 'transformWordOrder')
    const changes = { ...period, type: 3, hasLimit: 1 } as const
    const converted = this.occurrences.change(occurrence, changes, me)!
    if (occurrence.isRepetition === 1) this.series.change(occurrence.workOrderId, changes)
    if (occurrence.type !== 3) this.occurrences.tell(converted, 'created', openPrincipalIds(converted), me)
  }

  /** It can be changed twice; what was changed again after a lost answer counts once. */
  changePeriod(me: string, id: string, period: Period, isAgain = false) {
    const occurrence = isAgain ? this.justChanged(me, id) : this.allow(me, id, 'changePeriod')
    const cycleUpdateNum = occurrence.cycleUpdateNum + (isAgain ? 0 : 1)
    this.occurrences.change(occurrence, { ...period, cycleUpdateNum }, me)
  }

  mark(me: string, id: string, marked: boolean) {
    const occurrence = this.allow(me, id, 'keyPointsChange')
    const marks = occurrence.marks.filter(userId => userId !== me)
    this.occurrences.change(occurrence, { marks: marked ? [...marks, me] : marks })
  }

  /** Removes one occurrence, or with `whole` the work order with all of them. */
  remove(me: string, id: string, whole: boolean) {
    const occurrence = this.allow(me, id, 'deleteWorkOrder')
    const { workOrderId, isRepetition } = occurrence
    const isWhole = whole || isRepetition === 1
    const removed = isWhole ? this.occurrences.listOfOrder(workOrderId) : [occurrence]
    const doers = distinct(removed.flatMap(openPrincipalIds)).filter(userId => userId !== me)
    this.occurrences.write(doers, occurrence, '已删除，无需继续处理', isWhole)
    for (const each of removed) this.occurrences.remove(each.id)
    if (isWhole) this.series.remove(workOrderId)
  }

  /**
   * Yields the ids of the new parts. `former` were added a moment ago, in a form that was changed after its answer got
   * lost.
   */
  addPrincipals(me: string, id: string, userIds: string[], former: string[] = []) {
    const before = this.allow(me, id, 'addPerson')
    const chosen = new Set(userIds)
    const isFormer = (part: Part) => former.includes(part.id)
    const staying = before.parts.filter(
      part => part.schedule > 0 || !isFormer(part) || chosen.has(part.principal),
    )
    const present = new Set(principalIdsOf(staying))
    const added = [...chosen].filter(userId => !present.has(userId))
    if (!added.length && !former.length) throw new Refused('所选人员已是负责人')
    this.series.checkPeople(me, added)
    const parts = newParts(id, added)
    const occurrence = this.occurrences.change(before, { parts: [...staying, ...parts] }, me)!
    this.occurrences.tell(occurrence, 'added', added, me)
    return [...staying.filter(isFormer), ...parts].map(part => part.id)
  }

  removePrincipals(me: string, id: string, userIds: string[]) {
    const occurrence = this.find(me, id)
    const order = this.show(me, occurrence)
    const leaving = new Set(userIds)
    const removed = order.workOrderDetailPrincipalVos.filter(({ principal }) => leaving.has(principal))
    if (!removed.every(part => partActions(order, part, me).includes('deletePerson'))) throw notAllowed()
    const parts = occurrence.parts.filter(({ principal }) => !leaving.has(principal))
    this.occurrences.change(occurrence, { parts }, me)
  }

  /** Hands a part to someone else; with `permanent` also what the work order brings from now on. */
  transfer(me: string, partId: string, to: string, permanent: boolean) {
    const { occurrence, part } = this.allowPart(me, partId, 'transfer')
    const { parts, workOrderId, isRepetition } = occurrence
    this.series.checkPeople(me, [to])
    if (principalIdsOf(parts).includes(to)) throw new Refused('该人员已是负责人')
    const changes = { parts: transferPart(parts, part, to, me, this.occurrences.time) }
    this.occurrences.change(occurrence, changes, me, permanent)
    this.tell(me, to, 2, occurrence, to)
    if (permanent && isRepetition === 2) this.series.handOver(workOrderId, part.principal, to, me)
  }

  report(me: string, partId: string, report: Report) {
    const { occurrence, part } = this.allowPart(me, partId, 'schedule')
    this.keepReport(me, occurrence, part, report)
  }

  /** Takes the place of the user's latest report: they have changed it before they heard that it was saved. */
  resubmitReport(me: string, partId: string, report: Report) {
    const { occurrence, part } = this.findPart(me, partId)
    const earlier = [...(part.reports ?? [])]
    if (earlier.pop()?.by !== me || (part.closed ?? 0) > 3) throw savedAlready()
    this.keepReport(me, occurrence, part, report, earlier)
  }

  private keepReport(
    me: string,
    occurrence: Stored<Occurrence>,
    part: Part,
    report: Report,
    earlier = part.reports ?? [],
  ) {
    if (occurrence.isNeedVoucher === 2 && !report.voucher) throw new Refused('请上传附件')
    this.changePart(occurrence, part, {
      ...report,
      closed: report.schedule >= 100 ? 3 : undefined,
      updateTime: this.occurrences.time,
      reports: [...earlier, { ...report, by: me, at: this.occurrences.time }],
    })
    if (report.schedule >= 100 && part.closed !== 3)
      this.tell(me, occurrence.createId, 3, occurrence, part.principal)
  }

  /** `isAgain`: the user has changed the scores before they heard that they are saved. */
  score(me: string, partId: string, scores: Scores, isAgain = false) {
    const { occurrence, part } = isAgain ? this.findPart(me, partId) : this.allowPart(me, partId, 'checkmark')
    this.changePart(occurrence, part, { closed: 4, scores })
    if (isAgain) return
    this.tell(me, part.principal, 4, occurrence, part.principal)
  }

  cancel(me: string, partId: string) {
    const { occurrence, part } = this.allowPart(me, partId, 'cancelWordOrder')
    this.changePart(occurrence, part, { closed: 5 })
    this.tell(me, part.principal, 1, occurrence, part.principal)
  }

  /** Tells someone in the chat what the user has done with a principal's part. */
  private tell(
    me: string,
    userId: string,
    sendType: SendType,
    { id, title, createId }: Stored<Occurrence>,
    principal: string,
  ) {
    if (userId === me) return
    const record = { title, workOrderDetailId: id, initiator: createId, principal, sendType }
    this.services.chat.notify({ to: userId, from: me, description: 'workOrder', data: record })
  }

  private changePart(occurrence: Stored<Occurrence>, changed: Part, changes: Partial<Part>) {
    this.occurrences.change(occurrence, {
      parts: occurrence.parts.map(part => (part === changed ? { ...part, ...changes } : part)),
    })
  }
}

export const workOrdersOf = defineDomain(services => new WorkOrders(services))
