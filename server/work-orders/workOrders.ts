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

const notFound = () => new Refused('该工单不存在或您无权查看')
const notAllowed = () => new Refused('您没有权限，或工单已有变化，请刷新后重试')

const maxPartsInList = 50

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

  get(myId: string, id: string) {
    const occurrence = this.find(myId, id)
    return this.show(myId, occurrence, this.usersIn(occurrence))
  }

  /** Cards in a chat only need the first assignee's status, and whether there are others. */
  getInShort(myId: string, id: string) {
    const occurrence = this.find(myId, id)
    return this.showSummary(myId, occurrence, occurrence.parts.slice(0, 2))
  }

  /** Work orders may have thousands of assignees. Lists only show the first ones and the user, with fewer details. */
  list = (myId: string, search: Search & PageQuery) =>
    this.occurrences.page(myId, search, occurrence => {
      const parts = occurrence.parts.filter(
        ({ principal }, index) => index < maxPartsInList || principal === myId,
      )
      const shown = this.showSummary(myId, occurrence, parts)
      for (const part of shown.workOrderDetailPrincipalVos) {
        for (const field of ['remark', 'updateTime', 'qualityScore', 'responseSpeed', 'resourceful'] as const)
          delete part[field]
        if (part.principal !== myId) delete part.voucher
      }
      return shown
    })

  /** Returns facts from which AI helpers answer questions. */
  describe = ({ createId, parts, startTime, endTime, description }: Stored<Occurrence>) => ({
    facts: {
      时间: periodText(startTime, endTime),
      发起人: [createId],
      负责人: principalIdsOf(parts),
      待处理人: principalIdsOf(parts.filter(({ closed }) => !closed)),
    },
    content: textOfHtml(description),
  })

  counts = (myId: string, search: Search) => this.occurrences.counts(myId, search)

  transfers(myId: string, partId: string): TransferRecord[] {
    const { transfers = [] } = this.findPart(myId, partId).part
    return transfers.toReversed().map(({ id, by, to, at }) => ({
      workOrderDetailPrincipalTransferId: id,
      newNickName: this.services.people.nameOf(to),
      createNickname: this.services.people.nameOf(by),
      createTime: at,
    }))
  }

  reports(myId: string, partId: string): ScheduleRecord[] {
    const { reports = [] } = this.findPart(myId, partId).part
    return reports.toReversed().map(({ by, at, ...report }) => ({
      ...report,
      createBy: this.services.people.nameOf(by),
      createTime: at,
    }))
  }

  private usersIn = ({ createId, parts }: Stored<Occurrence>) =>
    this.services.people.usersById([createId, ...principalIdsOf(parts)])

  /** Permission checks need no names, so they leave out `people`. */
  private show(
    myId: string,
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
      isEmphasis: occurrence.marks.includes(myId) ? 2 : 1,
      status: occurrence.status,
      initiator: createId,
      initiatorNickName: initiator?.nickName ?? '',
      initiatorAvatar: initiator?.avatar ?? '',
      readOnly: !involvedIds(occurrence).includes(myId),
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

  private showSummary(myId: string, occurrence: Stored<Occurrence>, parts: Part[]) {
    const shown = { ...occurrence, parts }
    return {
      ...this.show(myId, shown, this.usersIn(shown)),
      description: excerptOf(occurrence.description),
      readOnly: !involvedIds(occurrence).includes(myId),
      principalCount: occurrence.parts.length,
    }
  }

  private find(myId: string, id: string) {
    const occurrence = this.occurrences.get(id)
    if (!occurrence || !canReadWorkOrder(occurrence, myId)) throw notFound()
    return occurrence
  }

  private findPart(myId: string, partId: string) {
    const occurrence = this.occurrences.findByPart(partId)
    const part = occurrence?.parts.find(({ id }) => id === partId)
    // `findByPart` also finds occurrences by the id of a person.
    if (!occurrence || !part || !canReadWorkOrder(occurrence, myId)) throw notFound()
    return { occurrence, part }
  }

  /** Returns the occurrence if the app offers the user this action, or refuses. */
  private findAllowed(myId: string, id: string, action: WorkOrderAction) {
    const occurrence = this.find(myId, id)
    if (!workOrderActions(this.show(myId, occurrence), myId).includes(action)) throw notAllowed()
    return occurrence
  }

  private findAllowedPart(myId: string, partId: string, action: PartAction) {
    const { occurrence, part } = this.findPart(myId, partId)
    const order = this.show(myId, occurrence)
    const shown = order.workOrderDetailPrincipalVos.find(each => each.workOrderDetailPrincipalId === partId)!
    if (!partActions(order, shown, myId).includes(action)) throw notAllowed()
    return { occurrence, part }
  }

  /** Recalculates derived fields such as the status, for work orders from earlier versions. */
  refreshAll = () => this.occurrences.refreshAll()

  /** Changes texts and files of one occurrence, with `permanent` also of unstarted and future ones. */
  edit(myId: string, id: string, texts: Partial<Content>, permanent: boolean) {
    const occurrence = this.findAllowed(myId, id, 'edit')
    this.occurrences.change(occurrence, texts)
    if (permanent || occurrence.isRepetition === 1) this.series.edit(occurrence.workOrderId, texts)
  }

  /** For resubmitted forms. Refuses once an assignee has started. */
  private findForResubmit(myId: string, id: string) {
    const occurrence = this.occurrences.get(id)
    if (!occurrence || !canReadWorkOrder(occurrence, myId) || !hasNoProgress(occurrence.parts))
      throw savedAlready()
    return occurrence
  }

  /** Turns a note or a question into a work order. */
  convert(myId: string, id: string, period: Period, isResubmit = false) {
    const occurrence = isResubmit
      ? this.findForResubmit(myId, id)
      : this.findAllowed(myId, id, 'transformWordOrder')
    const changes = { ...period, type: 3, hasLimit: 1 } as const
    const converted = this.occurrences.change(occurrence, changes, myId)!
    if (occurrence.isRepetition === 1) this.series.change(occurrence.workOrderId, changes)
    if (occurrence.type !== 3)
      this.occurrences.notify(converted, 'created', openPrincipalIds(converted), myId)
  }

  /** The period can be changed twice. A resubmitted form doesn't count again. */
  changePeriod(myId: string, id: string, period: Period, isResubmit = false) {
    const occurrence = isResubmit
      ? this.findForResubmit(myId, id)
      : this.findAllowed(myId, id, 'changePeriod')
    const cycleUpdateNum = occurrence.cycleUpdateNum + (isResubmit ? 0 : 1)
    this.occurrences.change(occurrence, { ...period, cycleUpdateNum }, myId)
  }

  mark(myId: string, id: string, marked: boolean) {
    const occurrence = this.findAllowed(myId, id, 'keyPointsChange')
    const marks = occurrence.marks.filter(userId => userId !== myId)
    this.occurrences.change(occurrence, { marks: marked ? [...marks, myId] : marks })
  }

  remove(myId: string, id: string, isWholeSeries: boolean) {
    const occurrence = this.findAllowed(myId, id, 'deleteWorkOrder')
    const { workOrderId, isRepetition } = occurrence
    const isWhole = isWholeSeries || isRepetition === 1
    const removed = isWhole ? this.occurrences.listOfOrder(workOrderId) : [occurrence]
    const openIds = distinct(removed.flatMap(openPrincipalIds)).filter(userId => userId !== myId)
    this.occurrences.sendText(openIds, occurrence, '已删除，无需继续处理', isWhole)
    for (const each of removed) this.occurrences.remove(each.id)
    if (isWhole) this.series.remove(workOrderId)
  }

  /**
   * Returns the ids of the new assignees' parts. `resubmittedPartIds`: those that an earlier submit of this form has
   * added.
   */
  addPrincipals(myId: string, id: string, userIds: string[], resubmittedPartIds: string[] = []) {
    const before = this.findAllowed(myId, id, 'addPerson')
    const chosen = new Set(userIds)
    const isResubmitted = (part: Part) => resubmittedPartIds.includes(part.id)
    const staying = before.parts.filter(
      part => part.schedule > 0 || !isResubmitted(part) || chosen.has(part.principal),
    )
    const presentIds = new Set(principalIdsOf(staying))
    const addedIds = [...chosen].filter(userId => !presentIds.has(userId))
    if (!addedIds.length && !resubmittedPartIds.length) throw new Refused('所选人员已是负责人')
    this.series.checkPeople(myId, addedIds)
    const parts = newParts(id, addedIds)
    const occurrence = this.occurrences.change(before, { parts: [...staying, ...parts] }, myId)!
    this.occurrences.notify(occurrence, 'added', addedIds, myId)
    return [...staying.filter(isResubmitted), ...parts].map(part => part.id)
  }

  removePrincipals(myId: string, id: string, userIds: string[]) {
    const occurrence = this.find(myId, id)
    const order = this.show(myId, occurrence)
    const leavingIds = new Set(userIds)
    const removed = order.workOrderDetailPrincipalVos.filter(({ principal }) => leavingIds.has(principal))
    if (!removed.every(part => partActions(order, part, myId).includes('deletePerson'))) throw notAllowed()
    const parts = occurrence.parts.filter(({ principal }) => !leavingIds.has(principal))
    this.occurrences.change(occurrence, { parts }, myId)
  }

  /** Transfers an assignee's part to somebody else, with `permanent` also in the rest of the series. */
  transfer(myId: string, partId: string, recipientId: string, permanent: boolean) {
    const { occurrence, part } = this.findAllowedPart(myId, partId, 'transfer')
    const { parts, workOrderId, isRepetition } = occurrence
    this.series.checkPeople(myId, [recipientId])
    if (principalIdsOf(parts).includes(recipientId)) throw new Refused('该人员已是负责人')
    const changes = { parts: transferPart(parts, part, recipientId, myId, this.occurrences.time) }
    this.occurrences.change(occurrence, changes, myId, permanent)
    this.notify(myId, recipientId, 2, occurrence, recipientId)
    if (permanent && isRepetition === 2) this.series.handOver(workOrderId, part.principal, recipientId, myId)
  }

  report(myId: string, partId: string, report: Report) {
    const { occurrence, part } = this.findAllowedPart(myId, partId, 'schedule')
    this.saveReport(myId, occurrence, part, report)
  }

  /** For resubmitted forms. Replaces the user's latest progress report. */
  resubmitReport(myId: string, partId: string, report: Report) {
    const { occurrence, part } = this.findPart(myId, partId)
    const earlier = [...(part.reports ?? [])]
    if (earlier.pop()?.by !== myId || (part.closed ?? 0) > 3) throw savedAlready()
    this.saveReport(myId, occurrence, part, report, earlier)
  }

  private saveReport(
    myId: string,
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
      reports: [...earlier, { ...report, by: myId, at: this.occurrences.time }],
    })
    if (report.schedule >= 100 && part.closed !== 3)
      this.notify(myId, occurrence.createId, 3, occurrence, part.principal)
  }

  score(myId: string, partId: string, scores: Scores, isResubmit = false) {
    const { occurrence, part } = isResubmit
      ? this.findPart(myId, partId)
      : this.findAllowedPart(myId, partId, 'checkmark')
    this.changePart(occurrence, part, { closed: 4, scores })
    if (isResubmit) return
    this.notify(myId, part.principal, 4, occurrence, part.principal)
  }

  cancel(myId: string, partId: string) {
    const { occurrence, part } = this.findAllowedPart(myId, partId, 'cancelWordOrder')
    this.changePart(occurrence, part, { closed: 5 })
    this.notify(myId, part.principal, 1, occurrence, part.principal)
  }

  /** Notifies somebody of what the user has done with an assignee's part. */
  private notify(
    myId: string,
    userId: string,
    sendType: SendType,
    { id, title, createId }: Stored<Occurrence>,
    principal: string,
  ) {
    if (userId === myId) return
    const record = { title, workOrderDetailId: id, initiator: createId, principal, sendType }
    this.services.chat.notify({ to: userId, from: myId, description: 'workOrder', data: record })
  }

  private changePart(occurrence: Stored<Occurrence>, changed: Part, changes: Partial<Part>) {
    this.occurrences.change(occurrence, {
      parts: occurrence.parts.map(part => (part === changed ? { ...part, ...changes } : part)),
    })
  }
}

export const workOrdersOf = defineDomain(services => new WorkOrders(services))
