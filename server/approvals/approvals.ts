import type {
  ApprovalCounts,
  ApprovalStep,
  ApprovalSummary,
  CarbonUser,
  TemplateField,
  WorkflowDetails,
} from '../../src/api/records/approvals'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/formatting/dates'
import { statusChips } from '../../src/features/approvals/list/approvals'
import { approvalActions, type ApprovalAction } from '../../src/features/approvals/rules/actions'
import { builtInKey } from '../../src/components/approvals/rules/records'
import { Refused, savedAlready } from '../http/responses'
import { attendanceOf } from '../attendance/attendance'
import { commentsOf } from '../comments'
import { memoize, type People } from '../people'
import { newId, type Filter, type PageQuery, type Stored } from '../storage/records'
import { periodText } from '../texts'
import { defineDomain, type Services } from '../services'
import { checkBuiltInForm } from './builtIns'
import { remindApprover, notifyNextPerson, notifyOfComment } from './notifications'
import type { DecisionForm, ApprovalForm, ApprovalsQuery } from './requests'
import { approvalRecords, currentStep, deadlineOf, type Approval, type Step } from './approvalRecords'
import { Templates } from './templates'

const jobKinds = { reminder: 'approval overdue', waiting: 'approval of earlier version' }

const notAllowed = () => new Refused('您没有权限，或工作流已有变化，请刷新后重试')

const isFilled: Record<TemplateField['fieldType'], (content: Approval['fields'][number]) => unknown> = {
  1: ({ textContent }) => textContent.trim(),
  2: () => true,
  3: ({ timeContent }) => timeContent,
  4: ({ filePath }) => filePath,
  5: ({ startTime, endTime }) => startTime && endTime,
  6: ({ relationWorkflowId }) => relationWorkflowId,
}

/** Requests such as leave or purchases, with their approvers. */
export class Approvals {
  readonly templates
  readonly records
  private readonly attendance
  private readonly cancellationHandlers: ((approval: Stored<Approval>) => void)[] = []

  constructor(private readonly services: Services) {
    this.records = approvalRecords(services)
    this.templates = new Templates(services)
    this.attendance = attendanceOf(services)
    services.jobQueue.on('approval of leaver', subject => {
      const [id, leaverId] = subject.split(' ')
      this.handOver(id, leaverId)
    })
    services.access.add('approval', {
      find: id => this.records.get(id),
      read: this.canRead,
      change: ({ createId }, { userId }) => createId === userId,
      name: () => '工作流',
    })
    commentsOf(services).onNew((id, writer, answeredId) => {
      const approval = this.records.get(id)
      if (approval) notifyOfComment(services, approval, writer, answeredId)
    })
    services.jobQueue.on(jobKinds.reminder, id => this.remindIfWaiting(id))
    services.jobQueue.on(jobKinds.waiting, id => this.scheduleMissingReminder(id))
    services.people.onLeave(userId => this.handOverAll(userId))
    // Requests for certain days, such as leave, are found by these days, others by the day of their creation.
    for (const { where, ...days } of [
      {
        where: { firstDay: { from: '0000' } },
        firstDayField: 'firstDay' as const,
        dayField: 'lastDay' as const,
      },
      { where: { firstDay: null } },
    ])
      services.search.add('审批', {
        records: this.records,
        readable: ({ userId }) => [
          { ownerId: userId, where },
          { people: { person: userId }, where },
        ],
        ...days,
        state: { field: 'status', nameOf: status => statusChips[status].label },
        show: this.describe,
      })
  }

  create(sponsor: SessionUser, form: ApprovalForm) {
    const template = this.templates.get(form.workflowTemplateId, sponsor.companyId)
    const fields = this.templates.fieldsOf(template).map(field => {
      const content = form.workflowFieldContentBos.find(
        ({ workflowTemplateFieldId }) => workflowTemplateFieldId === field.workflowTemplateFieldId,
      )
      const filled = {
        textContent: '',
        numberContent: 0,
        timeContent: '',
        filePath: '',
        startTime: '',
        endTime: '',
        relationWorkflowId: '',
        ...content,
        ...field,
        workflowFieldContentId: newId(),
        workflowId: '',
      }
      if (field.isRequired && !isFilled[field.fieldType](filled))
        throw new Refused(`请填写${field.fieldName}`)
      return filled
    })
    const key = template.templateType === 2 && builtInKey(template)
    const builtIn = key
      ? checkBuiltInForm(key, form, {
          sponsor,
          template,
          attendance: this.attendance,
          now: this.services.now(),
        })
      : {}
    const steps = template.nodes.map((node, index): Step => ({
      node: `${template.id}-${index + 1}`,
      status: 1,
      personType: node.personType,
      postName: node.postName,
      approver: this.templates.approverOf(node, sponsor).userId,
      copies: this.templates.copiesOf(node, sponsor).map(({ userId }) => userId),
      limit: form.upLimitTime?.[index] ?? node.limitTime ?? 0,
      remark: node.remark ?? '',
      isVoucher: node.isVoucher ? 1 : 0,
      isAgencyjob: node.todo ? 1 : 0,
      rebutReason: '',
      processingTime: '',
      voucher: '',
      completionProgress: 0,
      timeoutTime: '',
      specialApproval: 0,
    }))
    const approval = this.records.insert(
      {
        template: this.templates.show(template),
        workflowTemplateName: template.workflowTemplateName,
        workflowType: template.workflowType,
        sponsorName: sponsor.nickName,
        extendTitle: form.extendTitle,
        extendAmount: form.extendAmount,
        extendAmountLabel: form.extendAmountLabel,
        urgency: form.urgency,
        status: 1,
        detailSort: 1,
        fields,
        steps,
        ...builtIn,
      },
      { companyId: sponsor.companyId, ownerId: sponsor.userId, createdAt: this.services.now() },
    )
    this.scheduleReminder(approval)
    notifyNextPerson(this.services, approval, 'new', sponsor)
    return approval.id
  }

  list(
    userId: string,
    { keyword, workflowType, startTime, endTime, status, ...query }: ApprovalsQuery & PageQuery,
  ) {
    const contains = { contains: keyword }
    const { list, total } = this.records.page(query, {
      ...this.filterFor(userId, query.operation),
      where: {
        status,
        workflowType,
        createdAt: {
          from: startTime ? new Date(`${startTime.slice(0, 10)}T00:00`).getTime() : undefined,
          to: endTime ? new Date(`${endTime.slice(0, 10)}T23:59:59.999`).getTime() : undefined,
        },
      },
      any: keyword
        ? [{ extendTitle: contains }, { workflowTemplateName: contains }, { sponsorName: contains }]
        : undefined,
    })
    const userOf = memoize(userId => this.services.people.user(userId))
    return { list: list.map(approval => this.toSummary(approval, userOf)), total }
  }

  /** Returns the facts and the content of a search result. */
  describe = (approval: Stored<Approval>) => {
    const { workflowTemplateName, createId, status, steps, fields, AdMakeupCardRecord: card } = approval
    const timeOf = (span?: { stime: string; etime: string }) =>
      span ? periodText(span.stime, span.etime) : ''
    const facts = {
      类型: workflowTemplateName,
      发起人: [createId],
      审批人: steps.filter(step => step.status !== 1).map(({ approver }) => approver),
      待处理人: status === 1 ? [currentStep(approval).approver] : [],
      请假时间: timeOf(approval.AdLeaveInfo),
      外出时间: timeOf(approval.AdOutingRecord),
      出差时间: timeOf(approval.AdBusinessTripRecord),
      加班时间: timeOf(approval.AdOvertimeRecord),
      补卡日期: card?.attendanceDate ?? '',
    }
    const lines = fields.flatMap(({ fieldName, textContent }) =>
      textContent ? `${fieldName}：${textContent}` : [],
    )
    return { facts, content: lines.join('\n') }
  }

  counts(userId: string): ApprovalCounts {
    const count = (operation: ApprovalsQuery['operation']) =>
      this.records.count(this.filterFor(userId, operation))
    return { count: { me: count(1), waitme: count(2), carbonme: count(3), medo: count(4) } }
  }

  /** `operation`: 1 own, 2 waiting for the user, 3 copied to the user, 4 decided by the user. */
  private filterFor(userId: string, operation: ApprovalsQuery['operation']): Filter<Approval> {
    if (operation === 1) return { ownerId: userId }
    return { people: { person: userId, role: { 2: 'approver', 3: 'copy', 4: 'handled' }[operation] } }
  }

  private toSummary(approval: Stored<Approval>, userOf: People['user']): ApprovalSummary {
    const sponsor = userOf(approval.createId)
    const names = (userIds: string[]) =>
      [...new Set(userIds)].map(userId => userOf(userId)?.nickName ?? '').join('，')
    return {
      workflowId: approval.id,
      urgency: approval.urgency,
      extendTitle: approval.extendTitle,
      extendAmount: approval.extendAmount,
      extendAmountLabel: approval.extendAmountLabel,
      startTime: formatDate(approval.createdAt),
      workflowTemplateName: approval.workflowTemplateName,
      // Withdrawn approvals wait for nobody.
      approverName: approval.status === 4 ? '' : names([currentStep(approval).approver]),
      carbonName: names(approval.steps.flatMap(({ copies }) => copies)),
      sponsorAvatar: sponsor?.avatar ?? '',
      sponsorName: sponsor?.nickName ?? approval.sponsorName,
      sponsorDeptName: sponsor?.dept?.deptName ?? '',
      status: approval.status,
    }
  }

  /** Colleagues can read any approval, since its notices may be forwarded to them. Visitors can only read their own. */
  private canRead = ({ companyId, createId }: Stored<Approval>, { userId }: SessionUser) =>
    createId === userId || this.services.people.isColleague(userId, companyId)

  get(me: SessionUser, id: string): WorkflowDetails {
    const approval = this.find(me, id)
    const { createId, steps, template, createdAt } = approval
    const sponsor = this.services.people.user(createId)
    const startTime = formatDate(createdAt)
    return {
      mod: {
        workflowId: id,
        workflowTemplateId: template.workflowTemplateId,
        workflowTemplateName: approval.workflowTemplateName,
        workflowTemplate: template,
        extendTitle: approval.extendTitle,
        sponsor: createId,
        sponsorCode: sponsor?.userCode ?? '',
        sponsorName: sponsor?.nickName ?? approval.sponsorName,
        sponsorAvatar: sponsor?.avatar ?? '',
        createBy: sponsor?.nickName ?? approval.sponsorName,
        createTime: startTime,
        startTime,
        status: approval.status,
        detailSort: approval.detailSort,
        urgency: approval.urgency,
        remark: '',
      },
      fields: approval.fields.map(field => ({ ...field, workflowId: id })),
      details: steps.map((step, index) => this.toStepDetails(approval, step, index + 1)),
      upLimitTime: steps.map(({ limit }) => limit),
      AdLeaveInfo: approval.AdLeaveInfo,
      AdOutingRecord: approval.AdOutingRecord,
      AdBusinessTripRecord: approval.AdBusinessTripRecord,
      AdOvertimeRecord: approval.AdOvertimeRecord,
      AdMakeupCardRecord: approval.AdMakeupCardRecord,
    }
  }

  private toStepDetails(
    { id, createId }: Stored<Approval>,
    { node, copies, ...step }: Step,
    sort: number,
  ): ApprovalStep {
    const { people } = this.services
    const approver = people.user(step.approver)
    return {
      ...step,
      workflowDetailId: `${id}-${sort}`,
      workflowNodeTemplateId: node,
      sort,
      approverCode: approver?.userCode ?? '',
      approverName: approver?.nickName ?? '',
      approverAvatar: approver?.avatar ?? '',
      carbonMap: copies.flatMap((userId): CarbonUser[] => {
        const user = people.user(userId)
        return user ? [{ userCode: user.userCode, name: user.nickName, avatar: user.avatar }] : []
      }),
      sponsor: createId,
    }
  }

  private find(me: SessionUser, id: string) {
    const approval = this.records.get(id)
    if (!approval || !this.canRead(approval, me)) throw new Refused('该工作流不存在或您无权查看')
    return approval
  }

  /** The id of a step consists of the approval's id and the number of the step. */
  private findStep(me: SessionUser, stepId: string) {
    const [id, number] = stepId.split('-')
    const approval = this.find(me, id)
    const sort = Number(number)
    const step = approval.steps[sort - 1]
    if (!step) throw notAllowed()
    return { approval, sort, step }
  }

  private change(
    { id, steps }: Stored<Approval>,
    sort: number,
    step: Partial<Step>,
    fields?: Partial<Approval>,
  ) {
    return this.records.change(id, {
      ...fields,
      steps: steps.map((each, index) => (index === sort - 1 ? { ...each, ...step } : each)),
    })!
  }

  /** Refuses actions that phones don't offer to this user. */
  private checkAction({ userId }: SessionUser, approval: Stored<Approval>, action: ApprovalAction) {
    const { createId: sponsor, status, detailSort } = approval
    const { approver } = currentStep(approval)
    if (!approvalActions({ status, detailSort, sponsor, approver }, userId).includes(action))
      throw notAllowed()
  }

  decide(me: SessionUser, { workflowDetailId, ...decision }: DecisionForm) {
    const { approval, sort, step } = this.findStep(me, workflowDetailId)
    this.checkAction(me, approval, 'decide')
    if (approval.detailSort !== sort) throw notAllowed()
    const processingTime = formatDate(this.services.now())
    if (decision.status === 3) {
      const rejected = this.change(approval, sort, { ...decision, processingTime }, { status: 3 })
      this.handleCancellation(rejected)
      return notifyNextPerson(this.services, rejected, 'rebut', me)
    }
    if (step.isVoucher && !decision.voucher) throw new Refused('请上传附件')
    const isLast = sort === approval.steps.length
    const passed = this.change(
      approval,
      sort,
      { ...decision, processingTime },
      isLast ? { status: 2 } : { detailSort: sort + 1 },
    )
    if (isLast && approval.AdMakeupCardRecord)
      this.attendance.applyMakeupCard(approval, approval.AdMakeupCardRecord)
    this.scheduleReminder(passed)
    notifyNextPerson(this.services, passed, 'pass', me)
  }

  /**
   * Closes a step that was passed with unfinished work: the approver reports the rest as done, or the requester
   * waives it.
   */
  complete(me: SessionUser, stepId: string, specialApproval: 0 | 1) {
    const { approval, sort, step } = this.findStep(me, stepId)
    const isOpen = step.status === 2 && step.completionProgress < 100 && !step.specialApproval
    if (!isOpen || me.userId !== (specialApproval ? approval.createId : step.approver)) throw notAllowed()
    this.change(approval, sort, specialApproval ? { specialApproval } : { completionProgress: 100 })
  }

  /** Withdraws a request, which is possible until the first decision. */
  withdraw(me: SessionUser, id: string) {
    const approval = this.find(me, id)
    // A retry: the response to the first tap was lost.
    if (approval.createId === me.userId && approval.status === 4) return
    this.checkAction(me, approval, 'withdraw')
    this.handleCancellation(this.records.change(id, { status: 4 })!)
  }

  /** Adds a handler for rejected and withdrawn approvals, to cancel what depends on them. */
  onRejectOrWithdraw(handler: (approval: Stored<Approval>) => void) {
    this.cancellationHandlers.push(handler)
  }

  private handleCancellation(approval: Stored<Approval>) {
    this.scheduleReminder(approval)
    for (const handle of this.cancellationHandlers) handle(approval)
  }

  /** Replaces the reminder for the previous step. Finished approvals have none. */
  private scheduleReminder(approval: Stored<Approval>) {
    this.services.jobQueue.schedule(jobKinds.reminder, approval.id, deadlineOf(approval))
  }

  private remindIfWaiting(id: string) {
    const approval = this.records.get(id)
    if (approval?.status === 1) remindApprover(this.services, approval)
  }

  /** For approvals in older databases, which have no reminders. */
  scheduleMissingReminders() {
    this.services.jobQueue.enqueueAll(jobKinds.waiting, this.records.ids({ where: { status: 1 } }))
  }

  /** Approvals that are already overdue get no reminder, since there may be thousands. */
  private scheduleMissingReminder(id: string) {
    const approval = this.records.get(id)
    if (approval && deadlineOf(approval)! > this.services.now()) this.scheduleReminder(approval)
  }

  /** Replaces the approval of an earlier submit, unless a step has been decided. */
  resubmit(me: SessionUser, id: string, create: () => string) {
    const former = this.records.get(id)
    const isOpen = former?.status === 4 || (former?.status === 1 && former.detailSort === 1)
    if (former?.createId !== me.userId || !isOpen) throw savedAlready()
    this.withdraw(me, id)
    return create()
  }

  remove(me: SessionUser, id: string) {
    this.checkAction(me, this.find(me, id), 'delete')
    this.records.remove(id)
  }

  /** Finds new approvers for all steps that wait for a leaver. */
  handOverAll(leaverId: string) {
    const companyId = this.services.people.accounts.get(leaverId)!.companyId
    const open = this.records.ids({ companyId, where: { status: 1 } })
    this.services.jobQueue.enqueueAll(
      'approval of leaver',
      open.map(id => `${id} ${leaverId}`),
    )
  }

  private handOver(id: string, leaverId: string) {
    const approval = this.records.get(id)
    const isLeavers = (step: Step) => step.status === 1 && step.approver === leaverId
    if (approval?.status !== 1 || !approval.steps.some(isLeavers)) return
    const sponsor = this.services.people.user(approval.createId)!
    const withNewApprover = (step: Step) => ({
      ...step,
      approver: this.templates.approverOf(step, sponsor).userId,
    })
    const steps = approval.steps.map(step => (isLeavers(step) ? withNewApprover(step) : step))
    const handedOver = this.records.change(id, { steps })!
    if (isLeavers(currentStep(approval))) notifyNextPerson(this.services, handedOver, 'pass', sponsor)
  }

  /** Whether the approver has passed a step after which they create a to-do in the requester's name. */
  canCreateTodoFor = (approverId: string, sponsorId: string) =>
    this.records
      .list({ ownerId: sponsorId, people: { person: approverId, role: 'handled' } })
      .some(({ steps }) =>
        steps.some(step => step.approver === approverId && step.status === 2 && step.isAgencyjob),
      )
}

export const approvalsOf = defineDomain(services => new Approvals(services))
