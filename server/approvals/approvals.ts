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

const agendaOf = { reminder: 'approval overdue', waiting: 'approval of earlier version' }

const changed = () => new Refused('您没有权限，或工作流已有变化，请刷新后重试')

const isFilled: Record<TemplateField['fieldType'], (content: Approval['fields'][number]) => unknown> = {
  1: ({ textContent }) => textContent.trim(),
  2: () => true,
  3: ({ timeContent }) => timeContent,
  4: ({ filePath }) => filePath,
  5: ({ startTime, endTime }) => startTime && endTime,
  6: ({ relationWorkflowId }) => relationWorkflowId,
}

/** What people ask for, and who decides. Whoever asks is the first argument. */
export class Approvals {
  readonly templates
  readonly records
  private readonly attendance
  private readonly offHandlers: ((approval: Stored<Approval>) => void)[] = []

  constructor(private readonly services: Services) {
    this.records = approvalRecords(services)
    this.templates = new Templates(services)
    this.attendance = attendanceOf(services)
    services.jobQueue.on('approval of leaver', subject => {
      const [id, leaver] = subject.split(' ')
      this.handOver(id, leaver)
    })
    services.access.add('approval', {
      find: id => this.records.get(id),
      read: this.canRead,
      change: ({ createId }, { userId }) => createId === userId,
      name: () => '工作流',
    })
    commentsOf(services).onNew((id, writer, answered) => {
      const approval = this.records.get(id)
      if (approval) notifyOfComment(services, approval, writer, answered)
    })
    services.jobQueue.on(agendaOf.reminder, id => this.runOut(id))
    services.jobQueue.on(agendaOf.waiting, id => this.planReminderOfEarlier(id))
    services.people.onLeave(userId => this.handOverAll(userId))
    // What is asked for some days counts then, not on the day of the request.
    for (const { where, day: dayField } of [
      { where: { firstDay: { from: '0000' } }, day: 'firstDay' as const },
      { where: { firstDay: null }, day: undefined },
    ])
      services.search.add('审批', {
        records: this.records,
        readable: ({ userId }) => [
          { ownerId: userId, where },
          { people: { person: userId }, where },
        ],
        dayField,
        state: { field: 'status', nameOf: status => statusChips[status].label },
        show: this.describe,
      })
  }

  create(sponsor: SessionUser, asked: ApprovalForm) {
    const template = this.templates.get(asked.workflowTemplateId, sponsor.companyId)
    const fields = this.templates.fieldsOf(template).map(field => {
      const content = asked.workflowFieldContentBos.find(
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
      ? checkBuiltInForm(key, asked, {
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
      limit: asked.upLimitTime?.[index] ?? node.limitTime ?? 0,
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
        extendTitle: asked.extendTitle,
        extendAmount: asked.extendAmount,
        extendAmountLabel: asked.extendAmountLabel,
        urgency: asked.urgency,
        status: 1,
        detailSort: 1,
        fields,
        steps,
        ...builtIn,
      },
      { companyId: sponsor.companyId, ownerId: sponsor.userId, createdAt: this.services.now() },
    )
    this.planReminder(approval)
    notifyNextPerson(this.services, approval, 'new', sponsor)
    return approval.id
  }

  list(
    me: string,
    { keyword, workflowType, startTime, endTime, status, ...query }: ApprovalsQuery & PageQuery,
  ) {
    const contains = { contains: keyword }
    const { list, total } = this.records.page(query, {
      ...this.concern(me, query.operation),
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
    return { list: list.map(approval => this.summary(approval, userOf)), total }
  }

  /** For questions. */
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

  counts(me: string): ApprovalCounts {
    const count = (operation: ApprovalsQuery['operation']) => this.records.count(this.concern(me, operation))
    return { count: { me: count(1), waitme: count(2), carbonme: count(3), medo: count(4) } }
  }

  /** 1 the user's own, 2 waits for them, 3 copied to them, 4 handled by them. */
  private concern(me: string, operation: ApprovalsQuery['operation']): Filter<Approval> {
    if (operation === 1) return { ownerId: me }
    return { people: { person: me, role: { 2: 'approver', 3: 'copy', 4: 'handled' }[operation] } }
  }

  private summary(approval: Stored<Approval>, userOf: People['user']): ApprovalSummary {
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
      // Withdrawn before anybody saw it.
      approverName: approval.status === 4 ? '' : names([currentStep(approval).approver]),
      carbonName: names(approval.steps.flatMap(({ copies }) => copies)),
      sponsorAvatar: sponsor?.avatar ?? '',
      sponsorName: sponsor?.nickName ?? approval.sponsorName,
      sponsorDeptName: sponsor?.dept?.deptName ?? '',
      status: approval.status,
    }
  }

  /** Any colleague who has the id: notices are forwarded, and other approvals refer to it. Visitors see their own. */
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
      details: steps.map((step, index) => this.showStep(approval, step, index + 1)),
      upLimitTime: steps.map(({ limit }) => limit),
      AdLeaveInfo: approval.AdLeaveInfo,
      AdOutingRecord: approval.AdOutingRecord,
      AdBusinessTripRecord: approval.AdBusinessTripRecord,
      AdOvertimeRecord: approval.AdOvertimeRecord,
      AdMakeupCardRecord: approval.AdMakeupCardRecord,
    }
  }

  private showStep(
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

  /** A step is known by its approval's id and its number. */
  private findStep(me: SessionUser, stepId: string) {
    const [id, number] = stepId.split('-')
    const approval = this.find(me, id)
    const sort = Number(number)
    const step = approval.steps[sort - 1]
    if (!step) throw changed()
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

  /** Refuses what the user's phone does not offer them. */
  private allow({ userId }: SessionUser, approval: Stored<Approval>, action: ApprovalAction) {
    const { createId: sponsor, status, detailSort } = approval
    const { approver } = currentStep(approval)
    if (!approvalActions({ status, detailSort, sponsor, approver }, userId).includes(action)) throw changed()
  }

  /** The current approver passes or rejects, once. */
  decide(me: SessionUser, { workflowDetailId, ...decision }: DecisionForm) {
    const { approval, sort, step } = this.findStep(me, workflowDetailId)
    this.allow(me, approval, 'decide')
    if (approval.detailSort !== sort) throw changed()
    const processingTime = formatDate(this.services.now())
    if (decision.status === 3) {
      const rejected = this.change(approval, sort, { ...decision, processingTime }, { status: 3 })
      this.callOff(rejected)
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
    this.planReminder(passed)
    notifyNextPerson(this.services, passed, 'pass', me)
  }

  /** What was passed with less than all of it done: its approver completes it, or the sponsor is content. */
  complete(me: SessionUser, stepId: string, specialApproval: 0 | 1) {
    const { approval, sort, step } = this.findStep(me, stepId)
    const isOpen = step.status === 2 && step.completionProgress < 100 && !step.specialApproval
    if (!isOpen || me.userId !== (specialApproval ? approval.createId : step.approver)) throw changed()
    this.change(approval, sort, specialApproval ? { specialApproval } : { completionProgress: 100 })
  }

  /** Before anybody has decided. */
  withdraw(me: SessionUser, id: string) {
    const approval = this.find(me, id)
    // The answer to the first tap was lost.
    if (approval.createId === me.userId && approval.status === 4) return
    this.allow(me, approval, 'withdraw')
    this.callOff(this.records.change(id, { status: 4 })!)
  }

  /** Calls back when one is rejected or withdrawn: what was planned with it is off. */
  onRejectOrWithdraw(handler: (approval: Stored<Approval>) => void) {
    this.offHandlers.push(handler)
  }

  private callOff(approval: Stored<Approval>) {
    this.planReminder(approval)
    for (const handle of this.offHandlers) handle(approval)
  }

  /** Once for each step: with the next one it has another time, at the end none. */
  private planReminder(approval: Stored<Approval>) {
    this.services.jobQueue.schedule(agendaOf.reminder, approval.id, deadlineOf(approval))
  }

  private runOut(id: string) {
    const approval = this.records.get(id)
    if (approval?.status === 1) remindApprover(this.services, approval)
  }

  /** For databases in which approvals wait without a reminder. */
  scheduleMissingReminders() {
    this.services.jobQueue.enqueueAll(agendaOf.waiting, this.records.ids({ where: { status: 1 } }))
  }

  /** What was late before stays as it is: there may be thousands. */
  private planReminderOfEarlier(id: string) {
    const approval = this.records.get(id)
    if (approval && deadlineOf(approval)! > this.services.now()) this.planReminder(approval)
  }

  /** Its sponsor has changed the form before they heard that it was saved: another one takes its place. */
  resubmit(me: SessionUser, id: string, create: () => string) {
    const former = this.records.get(id)
    const isOpen = former?.status === 4 || (former?.status === 1 && former.detailSort === 1)
    if (former?.createId !== me.userId || !isOpen) throw savedAlready()
    this.withdraw(me, id)
    return create()
  }

  remove(me: SessionUser, id: string) {
    this.allow(me, this.find(me, id), 'delete')
    this.records.remove(id)
  }

  /** What waits for someone who has left goes to whoever would be asked now. */
  handOverAll(leaver: string) {
    const companyId = this.services.people.accounts.get(leaver)!.companyId
    const open = this.records.ids({ companyId, where: { status: 1 } })
    this.services.jobQueue.enqueueAll(
      'approval of leaver',
      open.map(id => `${id} ${leaver}`),
    )
  }

  private handOver(id: string, leaver: string) {
    const approval = this.records.get(id)
    const isTheirs = (step: Step) => step.status === 1 && step.approver === leaver
    if (approval?.status !== 1 || !approval.steps.some(isTheirs)) return
    const sponsor = this.services.people.user(approval.createId)!
    const standIn = (step: Step) => ({ ...step, approver: this.templates.approverOf(step, sponsor).userId })
    const steps = approval.steps.map(step => (isTheirs(step) ? standIn(step) : step))
    const handedOver = this.records.change(id, { steps })!
    if (isTheirs(currentStep(approval))) notifyNextPerson(this.services, handedOver, 'pass', sponsor)
  }

  /** Whether someone has passed a step of the sponsor's that brings a to-do. */
  canCreateTodoFor = (approver: string, sponsor: string) =>
    this.records
      .list({ ownerId: sponsor, people: { person: approver, role: 'handled' } })
      .some(({ steps }) =>
        steps.some(step => step.approver === approver && step.status === 2 && step.isAgencyjob),
      )
}

export const approvalsOf = defineDomain(services => new Approvals(services))
