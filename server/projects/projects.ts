import type { SubPlanProgress } from '../../src/api/records/projects'
import type { SessionUser } from '../../src/api/records/session'
import { isAdministrator } from '../../src/app/people/organization'
import {
  sumBills,
  projectStatusChips,
  type ProjectAction,
  projectActions,
  reportProblem,
  roles,
  stepStatus,
  acceptsReports,
  toPlanTimes,
} from '../../src/features/projects/rules'
import { Refused, savedAlready } from '../http/responses'
import { currentAuditorIds, decide, newRound, replaceAuditor, type Audit } from '../audit'
import { inherit } from '../leavers'
import { memoize } from '../people'
import { newId, Records, type Filter, type Involvement, type Stored } from '../storage/records'
import { textOfHtml } from '../../src/app/formatting/textOfHtml'
import { periodText } from '../texts'
import { defineDomain, type Services } from '../services'
import { ProjectNotifier } from './projectNotifier'
import {
  reviewerIdsOf,
  sheetsOf,
  toProjectStatus,
  projectTypeName,
  userRoles,
  type Goal,
  type Project,
  type StepReport,
  type Step,
} from './project'
import type { ProjectForm, ReportForm, ProjectsQuery, StatusForm, StepsQuery } from './requests'
import { ProjectRows } from './rows'

const noGoal: Goal = {
  basicGoalType: 1,
  basicGoal: 0,
  guaranteedTarget: 0,
  sprintTarget: 0,
  goalStatement: '',
  goalUnit: '1',
}
const noScores = { qualityScore: 0, speedScore: 0, score: 0 }

/** Matches the keys of steps that were added on a phone. Ids of other records look different. */
const phoneStepKey = /^[\da-f]{32}$/

const notAllowed = () => new Refused('您没有权限，或项目已有变化，请刷新后重试')

export class Projects {
  readonly records
  private readonly steps
  private readonly reports
  private readonly rows
  private readonly notifier

  constructor(private readonly services: Services) {
    const { db, access, jobQueue } = services
    this.rows = new ProjectRows(services)
    this.notifier = new ProjectNotifier(services)
    this.steps = new Records<Step>(db, 'project-step', {
      fields: ['projectId', 'title', 'targetType', 'schedule'],
      people: ({ assignStaff, projectStatus, schedule }) =>
        [4, 6].includes(projectStatus)
          ? [{ person: assignStaff, role: 'doer', state: stepStatus(schedule) }]
          : [],
    })
    this.reports = new Records<StepReport>(db, 'project-report', { fields: ['stepId', 'projectId'] })
    // Indexing a project reads its steps, so steps have to be saved first.
    this.records = new Records<Project>(db, 'project', {
      fields: ['title', 'status', 'targetType', 'startTime', 'endTime'],
      people: project => this.peopleOf(project),
      searchTexts: project => this.textsOf(project),
      shortenedFields: ['detailedPlan'],
      omittedFields: ['fileUrl'],
    })
    access.add('project', {
      find: id =>
        this.records.get(id) ??
        this.records.get((this.steps.get(id) ?? this.reports.get(id))?.projectId ?? ''),
      read: this.canOpen,
      change: (project, user) => this.actionsOf(project, user).includes('编辑'),
    })
    jobQueue.on('project of leaver', subject => {
      const [id, leaverId] = subject.split(' ')
      this.handOver(id, leaverId)
    })
    services.people.onLeave(userId => this.handOverAll(userId))
    inherit(services, '项目', this.records, { openRecords: { where: { status: [1, 4] } } })
    services.search.add('项目', {
      records: this.records,
      readable: this.readable,
      dayField: 'endTime',
      firstDayField: 'startTime',
      state: { field: 'status', nameOf: status => projectStatusChips[status].label },
      show: project => ({
        facts: {
          状态: projectStatusChips[project.status].label + (this.isLate(project) ? '，已逾期' : ''),
          时间: periodText(project.startTime, project.endTime),
          发起人: [project.createId],
          负责人: project.managers,
          参与人: [...new Set(this.stepsOf(project.id).map(({ assignStaff }) => assignStaff))],
          待处理人: currentAuditorIds(project.audit),
        },
      }),
    })
  }

  private stepsOf = (projectId: string) => this.steps.list({ where: { projectId }, isOldestFirst: true })

  /** Whether phones show the project as overdue. Projects that have ended are not. */
  private isLate = (project: Project) =>
    !project.stoppedAt && toPlanTimes(project, this.services.now()).isOverdue === 2

  private peopleOf({ id, createId, managers, audit, status: state }: Stored<Project>): Involvement[] {
    const inRole = (role: string, people: string[]) => people.map(person => ({ person, role, state }))
    return [
      ...inRole('manager', managers),
      ...inRole('reviewer', reviewerIdsOf(audit)),
      ...inRole('member', [
        createId,
        ...managers,
        ...audit.entries.map(({ auditor }) => auditor),
        ...audit.copies,
        ...this.stepsOf(id).map(({ assignStaff }) => assignStaff),
      ]),
    ]
  }

  private textsOf(project: Stored<Project>) {
    const { id, title, targetType, detailedPlan, ctype } = project
    const plan = ctype
      ? sheetsOf(project).flatMap(({ name, rows }) => [name, ...rows.map(cells => cells.join(' '))])
      : [textOfHtml(detailedPlan)]
    return [title, projectTypeName(targetType), ...plan, ...this.stepsOf(id).map(step => step.detailedPlan)]
  }

  private canOpen = (project: Stored<Project>, user: SessionUser) =>
    project.companyId === user.companyId &&
    (isAdministrator(user) || this.peopleOf(project).some(({ person }) => person === user.userId))

  private find(me: SessionUser, id: string) {
    const project = this.records.get(id)
    if (!project || !this.canOpen(project, me)) throw new Refused('该项目不存在或您无权查看')
    return project
  }

  private actionsOf = (project: Stored<Project>, user: SessionUser) =>
    projectActions(
      {
        status: project.status,
        createBy: project.createId,
        userType: userRoles(project, user.userId),
      },
      user,
    )

  /** Refuses actions that phones don't offer to this user. */
  private checkAction(me: SessionUser, project: Stored<Project>, action: ProjectAction) {
    if (!this.actionsOf(project, me).includes(action)) throw notAllowed()
  }

  /** Saves a new or changed project. A change replaces the steps and restarts the review. */
  save(me: SessionUser, form: ProjectForm, id?: string) {
    const former = id ? this.find(me, id) : undefined
    if (former) this.checkAction(me, former, '编辑')
    return this.store(me, form, former)
  }

  /** Updates the project of an earlier submit, unless it has been reviewed, cancelled or reported on. */
  resubmit(me: SessionUser, form: ProjectForm, id: string) {
    const former = this.records.get(id)
    const isUsed =
      !former ||
      former.status > 4 ||
      former.audit.entries.some(({ decision }) => decision) ||
      this.reports.count({ where: { projectId: id } })
    if (isUsed) throw savedAlready()
    return this.store(me, form, former)
  }

  private store(me: SessionUser, { planUsers, planDetails, ...form }: ProjectForm, former?: Stored<Project>) {
    const { userId, companyId } = me
    const inRole = (role: number) => [
      ...new Set(planUsers.filter(({ userType }) => userType === role).map(({ userId }) => userId)),
    ]
    const [managers, auditorIds, copies] = [roles.manager, roles.reviewer, roles.copy].map(inRole)
    if (!managers.length) throw new Refused('请选择总负责人')
    const staff = planDetails.map(({ assignStaff }) => assignStaff)
    const { people } = this.services
    if (!people.isColleague(userId, companyId)) throw new Refused('游客不能新增项目')
    people.checkColleagues('总负责人', managers, companyId)
    people.checkColleagues('审核人', auditorIds, companyId)
    // Only new recipients are checked: others may have left in the meantime.
    const added = copies.filter(id => !former?.audit.copies.includes(id))
    people.checkColleagues('抄送人', added, companyId)
    people.checkColleagues('子负责人', staff, companyId)

    const audit = newRound({ rule: 'in turn', auditorIds, copies }, former?.audit)
    const status = toProjectStatus(audit)
    const projectId = former?.id ?? newId()
    const origin = { companyId, ownerId: userId, createdAt: this.services.now() }
    const replaced = new Set((former ? this.stepsOf(former.id) : []).map(({ id }) => id))
    replaced.forEach(id => this.steps.remove(id))
    for (const [index, { key, ...step }] of planDetails.entries()) {
      const { title, targetType } = form
      const start = { projectId, title, targetType, projectStatus: status, schedule: 0, ...sumBills([]) }
      const isOwn = replaced.has(key) || phoneStepKey.test(key)
      const stepId = isOwn && !this.steps.get(key) ? key : newId()
      // Steps are listed in the order of `createdAt`.
      this.steps.insert({ ...step, ...start }, { ...origin, createdAt: origin.createdAt + index }, stepId)
    }
    const fields = { ...form, managers, audit, status }
    const project = former
      ? // The form contains no spreadsheets, so these stay.
        this.records.change(former.id, {
          ...fields,
          ...(former.ctype && { detailedPlan: former.detailedPlan }),
        })!
      : this.records.insert({ ...noGoal, ...noScores, ctype: 0, ...fields }, origin, projectId)
    this.notifyOfReview(project, former?.audit)
    if (former) {
      const releasedIds = currentAuditorIds(former.audit).filter(
        person => ![userId, ...auditorIds].includes(person),
      )
      this.notifier.notifyOfEnd(former, releasedIds, '已不需要您审核')
    }
    return projectId
  }

  private notifyOfReview(project: Stored<Project>, former?: Audit) {
    this.notifier.notifyOfReview(
      project,
      this.peopleOf(project).map(({ person }) => person),
      former,
    )
  }

  setStatus(project: Stored<Project>, status: number, audit = project.audit) {
    const stoppedAt = [5, 6, 7].includes(status) ? (project.stoppedAt ?? this.services.now()) : undefined
    for (const { id } of this.stepsOf(project.id)) this.steps.change(id, { projectStatus: status })
    return this.records.change(project.id, { status, stoppedAt, audit })!
  }

  /** A reviewer passes or rejects a project. Its creator or an administrator cancels it. */
  decide(me: SessionUser, { targetPlanId, status, describe, round }: StatusForm) {
    const project = this.find(me, targetPlanId)
    if (status === 5) {
      this.checkAction(me, project, '取消')
      if (project.status === 5) return
      this.setStatus(project, 5)
      this.notifier.notifyOfEnd(project, this.activeIds(me, project), `已取消，原因：${describe}`)
      if (project.createId !== me.userId)
        this.notifier.notifyCreator(project, `已被${me.nickName}取消，原因：${describe}`)
      return
    }
    const decision = status === 2 ? 'passed' : 'rejected'
    const audit = decide(project.audit, me.userId, { decision, round, remark: describe })
    // A retry: the response to the first tap was lost.
    if (audit === project.audit) return
    if (project.status !== 1) throw notAllowed()
    this.notifyOfReview(this.setStatus(project, toProjectStatus(audit), audit), project.audit)
    if (status === 3) this.notifier.notifyCreator(project, `审核未通过（${me.nickName}），原因：${describe}`)
  }

  /**
   * Returns people with unfinished work, except the user and the creator: reviewers or, after the review, managers
   * and people with open steps.
   */
  private activeIds(me: SessionUser, { id, status, audit, managers, createId }: Stored<Project>) {
    const isOther = (person: string) => ![me.userId, createId].includes(person)
    if (status === 1) return reviewerIdsOf(audit).filter(isOther)
    if (status !== 4) return []
    const doers = this.stepsOf(id).flatMap(step => (step.schedule < 100 ? step.assignStaff : []))
    return [...managers, ...doers].filter(isOther)
  }

  remove(me: SessionUser, id: string) {
    const project = this.find(me, id)
    this.checkAction(me, project, '删除')
    this.notifier.notifyOfEnd(project, this.activeIds(me, project), '已删除，无需审核')
    if (project.createId !== me.userId) this.notifier.notifyCreator(project, `已被${me.nickName}删除`)
    for (const report of this.reports.ids({ where: { projectId: id } })) this.reports.remove(report)
    for (const step of this.stepsOf(id)) this.steps.remove(step.id)
    this.records.remove(id)
  }

  /** Stores a report on a step, with its progress and the bills since the last report. */
  report(me: SessionUser, { targetPlanDetailId: stepId, planDetailBill: bills, ...form }: ReportForm) {
    const step = this.steps.get(stepId)
    const project = step && this.records.get(step.projectId)
    if (!project || step.assignStaff !== me.userId || !acceptsReports(project)) throw notAllowed()
    const schedule = form.schedule ?? step.schedule
    const problem = reportProblem({ ...form, schedule, files: form.fileUrl ? 1 : 0 })
    if (problem) throw new Refused(problem)
    const { id: projectId, companyId } = project
    const { id } = this.reports.insert(
      { ...form, schedule, bills, stepId, projectId },
      { companyId, ownerId: me.userId, createdAt: this.services.now() },
    )
    this.steps.change(stepId, { schedule, ...sumBills([step, ...bills]) })
    const status = this.stepsOf(projectId).every(({ schedule }) => schedule === 100) ? 6 : 4
    if (status !== project.status) this.setStatus(project, status)
    return id
  }

  /** Replaces the report of an earlier submit. */
  resubmitReport(me: SessionUser, form: ReportForm, id: string) {
    const stepId = this.reports.get(id)?.stepId
    const project = this.records.get(this.steps.get(stepId ?? '')?.projectId ?? '')
    if (!stepId || !project || project.status === 7) throw savedAlready()
    this.reports.remove(id)
    const others = this.reports.list({ where: { stepId } })
    const sums = sumBills(others.flatMap(({ bills }) => bills))
    this.steps.change(stepId, { schedule: others[0]?.schedule ?? 0, ...sums })
    if (project.status === 6) this.setStatus(project, 4)
    return this.report(me, form)
  }

  private filterFor(
    user: SessionUser,
    operation: ProjectsQuery['operation'] = 1,
    status?: number,
  ): Filter<Project> {
    const { userId: person, companyId } = user
    if (operation === 3) return { ownerId: person, where: { status } }
    if (operation === 1 && isAdministrator(user)) return { companyId, where: { status } }
    return {
      people: { person, role: { 1: 'member', 2: 'manager', 4: 'reviewer' }[operation], state: status },
    }
  }

  readable = (user: SessionUser) => this.filterFor(user)

  private filter(
    me: SessionUser,
    { title, targetType, userId, operation, status }: ProjectsQuery,
  ): Filter<Project> {
    const { people = [], where, ...ownFilter } = this.filterFor(me, operation, status)
    const manager = userId && {
      person: this.services.people.idsUnderNode(userId, me.companyId),
      role: 'manager',
    }
    return {
      ...ownFilter,
      people: [people, manager || []].flat(),
      where: { ...where, title: { contains: title }, targetType },
    }
  }

  list(me: SessionUser, search: ProjectsQuery) {
    const filter = {
      ...this.filter(me, search),
      // Projects that wait for a review come first for reviewers.
      first: search.operation === 4 ? { status: 1 } : undefined,
    }
    const userOf = memoize(this.services.people.user.bind(this.services.people))
    return this.records.lazyPage(search, filter, project => this.rows.toListRow(project, me.userId, userOf))
  }

  counts(me: SessionUser, search: ProjectsQuery) {
    const counts = this.records.countBy('status', this.filter(me, { ...search, status: undefined }))
    return [...counts].map(([status, number]) => ({ status, number }))
  }

  get(me: SessionUser, id: string) {
    return this.rows.toPlan(this.find(me, id), this.stepsOf(id))
  }

  /** Filter for the user's steps in published and completed projects. */
  private ownSteps = ({ userId }: SessionUser, state?: number): Filter<Step> => ({
    people: { person: userId, role: 'doer', state },
  })

  stepsToDo(me: SessionUser, { title, targetType, detailStatus, ...page }: StepsQuery) {
    const { list, total } = this.steps.page(page, {
      ...this.ownSteps(me, detailStatus),
      where: { title: { contains: title }, targetType },
      first: { schedule: { before: 100 } },
    })
    const projectOf = memoize(id => this.records.get(id)!)
    const rows = list.map(step => this.rows.toOwnStep(step, projectOf(step.projectId), me))
    return { list: rows, total }
  }

  countSteps = (me: SessionUser) =>
    [1, 2, 3].map(status => ({ status, num: this.steps.count(this.ownSteps(me, status)) }))

  /** Newest first. */
  history(me: SessionUser, stepId: string) {
    const step = this.steps.get(stepId)
    this.find(me, step?.projectId ?? '')
    return this.reportsOn(stepId)
  }

  /** Reads reports one by one, since some have hundreds of photos. */
  private *reportsOn(stepId: string): Generator<SubPlanProgress> {
    const userOf = memoize(this.services.people.user.bind(this.services.people))
    for (const id of this.reports.ids({ where: { stepId } }))
      for (const report of this.reports.getMany([id])) yield this.rows.toReport(report, userOf)
  }

  /** Passes the leaver's projects, reviews and steps on to the successor. */
  handOverAll(leaverId: string) {
    const open = this.records.ids({ people: { person: leaverId }, where: { status: [1, 4] } })
    this.services.jobQueue.enqueueAll(
      'project of leaver',
      open.map(id => `${id} ${leaverId}`),
    )
  }

  private handOver(id: string, leaverId: string) {
    const project = this.records.get(id)
    if (!project || ![1, 4].includes(project.status)) return
    const successorId = this.services.people.successorIdOf(leaverId)
    const openSteps = this.stepsOf(id).filter(step => step.assignStaff === leaverId && step.schedule < 100)
    if (successorId) for (const step of openSteps) this.steps.change(step.id, { assignStaff: successorId })
    const managers = [...new Set(project.managers.map(each => (each === leaverId && successorId) || each))]
    if (project.status === 4) {
      // Saving the project also updates its people in the index, who include those of the steps.
      this.records.change(id, { managers })
      if (successorId && openSteps.length) this.notifier.notify(project, [successorId], 2)
      return
    }
    const audit = replaceAuditor(project.audit, leaverId, successorId)
    this.records.change(id, { managers })
    this.notifyOfReview(this.setStatus(project, toProjectStatus(audit), audit), project.audit)
  }
}

export const projectsOf = defineDomain(services => new Projects(services))
