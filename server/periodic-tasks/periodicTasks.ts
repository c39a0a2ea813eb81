import { html } from 'hono/html'
import type { Page } from '../../src/api/records/common'
import type { PeriodicTask, RemindedEntry, RemindedUser } from '../../src/api/records/periodicTasks'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/formatting/dates'
import { hour, toTimestamp } from '../../src/app/formatting/dateMath'
import { isAdministrator } from '../../src/app/people/organization'
import { Refused, savedAlready } from '../http/responses'
import { inherit } from '../leavers'
import { newId, Records, type Filter, type Stored } from '../storage/records'
import { defineDomain, type Services } from '../services'
import { isLoopback } from '../settings'
import type { MembersQuery, TaskForm, TasksQuery } from './requests'
import { nextReminderAt } from './schedule'

interface Task extends Pick<
  PeriodicTask,
  | 'title'
  | 'content'
  | 'timeType'
  | 'timeObj'
  | 'cronExpression'
  | 'remindMethod'
  | 'remindedType'
  | 'executeMethod'
  | 'linkUrl'
  | 'linkType'
  | 'annex'
  | 'status'
> {
  /** Ids of companies, departments or people, depending on `remindedType`. */
  reminded: string[]
  executeNumber: number
  /** Number of reminders since the task was switched on or its `executeNumber` changed. */
  runs: number
  /** For one-time tasks: the time of the last reminder. */
  done?: string
  scheduleId: string
}

/** One-time tasks that were due longer ago can't be switched on: an old draft might remind a whole company. */
const maxDelay = hour

/** Kinds of jobs: for a task that is due, and for a text message to one person. */
const [taskJob, textJob] = ['periodic-task', 'periodic-task-text']

const colleagues = { gone: false, visitor: false }

const nobodyToRemind = () => new Refused('请选择被提醒的公司、部门或成员')

const toHtml = (text: string) => String(html`${text}`).replaceAll('\n', '<br>')

/** Reminders that are sent once or regularly. */
export class PeriodicTasks {
  readonly records

  constructor(private readonly services: Services) {
    const { db, access, jobQueue } = services
    this.records = new Records<Task>(db, 'periodic-task', {
      fields: ['content', 'status'],
      omittedFields: ['annex'],
    })
    jobQueue.on(taskJob, id => this.run(id))
    jobQueue.on(textJob, subject => this.sendText(...(subject.split(' ') as [string, string])))
    access.add('periodicTask', {
      find: id => this.records.get(id),
      read: this.isOpenTo,
      change: this.isOpenTo,
    })
    inherit(services, '周期事务', this.records, { openRecords: this.activeTasksOf })
  }

  private isOpenTo = ({ companyId, createId }: Stored<Task>, user: SessionUser) =>
    createId === user.userId || (companyId === user.companyId && isAdministrator(user))

  private get(user: SessionUser, id: string) {
    const task = this.records.get(id)
    if (!task || !this.isOpenTo(task, user)) throw new Refused('该周期事务不存在或您无权查看')
    return task
  }

  page(user: SessionUser, { title, startTime, endTime, status, createUserId, ...page }: TasksQuery) {
    const filter: Filter<Task> = {
      companyId: user.companyId,
      ownerId: isAdministrator(user) ? undefined : user.userId,
      where: {
        createId: createUserId,
        createdAt: { from: toTimestamp(startTime) || undefined, to: endOf(endTime) },
        content: { contains: title },
        status,
      },
    }
    return this.records.lazyPage(page, filter, task => this.show(task, true))
  }

  /** Returns a filter for the tasks with which a person reminds others. */
  activeTasksOf = (ownerId: string): Filter<Task> => {
    const isOwn = ({ remindedType, reminded }: Task) => remindedType === 3 && reminded.join() === ownerId
    const active = { where: { status: 0 } }
    const ownReminders = this.records.list({ ...active, ownerId }).filter(isOwn)
    return { ...active, exceptIds: ownReminders.map(({ id }) => id) }
  }

  open = (user: SessionUser, id: string) => this.show(this.get(user, id))

  private show({ reminded, ...task }: Stored<Task>, isInList = false): PeriodicTask {
    // Thousands of people may be selected, so the list links to a page with them.
    const entries = isInList && task.remindedType === 3 ? [] : this.entriesOf(task.remindedType, reminded)
    const entriesOfType = (type: Task['remindedType']) => (type === task.remindedType ? entries : [])
    return {
      ...task,
      periodicTaskId: task.id,
      cronExpression: formatDate(nextReminderAt(task, this.services.now())),
      executeNumber: task.executeNumber || '',
      remindedCompanies: entriesOfType(1),
      remindedDepts: entriesOfType(2),
      remindedUsers: entriesOfType(3),
      remindedUserNames: entries
        .map(({ companyName, deptName, userName }) => companyName ?? deptName ?? userName)
        .join(),
      userName: this.services.people.nameOf(task.createId),
      createTime: formatDate(task.createdAt),
    }
  }

  private entriesOf(type: Task['remindedType'], ids: string[]): RemindedEntry[] {
    const { companies, departments, accounts } = this.services.people
    const selected = { where: { id: ids }, isOldestFirst: true }
    if (type === 1)
      return companies.list(selected).map(({ id, companyName }) => ({ companyId: id, companyName }))
    if (type === 2) return departments.list(selected).map(({ id, name }) => ({ deptId: id, deptName: name }))
    return accounts
      .list({ ...selected, where: { ...selected.where, ...colleagues } })
      .map(({ id, nickName }) => ({ userId: id, userName: nickName }))
  }

  /** Changes a task or, without `id`, creates one. Returns its id. */
  save(user: SessionUser, { isSchedule, executeNumber, ...form }: TaskForm, id?: string) {
    const { remindedCompanies, remindedDepts, remindedUsers, ...fields } = form
    const former = id === undefined ? undefined : this.get(user, id)
    // Requests that only switch a task on or off have no `isSchedule`. Their other fields may be outdated.
    if (former && isSchedule === undefined) return this.store(user, { status: form.status }, former)
    const ids = [
      remindedCompanies.map(({ companyId }) => companyId),
      remindedDepts.map(({ deptId }) => deptId),
      remindedUsers.map(({ userId }) => userId),
    ][form.remindedType - 1]
    const task = {
      ...fields,
      cronExpression: form.timeType === 5 ? formatDate(form.cronExpression) : '',
      executeNumber: form.executeMethod === 2 ? Number(executeNumber) : 0,
      scheduleId: isSchedule ? (former?.scheduleId ?? '') || newId() : '',
      reminded: this.existingIds(ids, form.remindedType, user.companyId),
      runs: 0,
    }
    if (!task.reminded.length) throw nobodyToRemind()
    if (form.executeMethod === 2 && !task.executeNumber) throw new Refused('请输入执行次数')
    return this.store(user, task, former)
  }

  /** Updates the task of an earlier submit, unless it has sent reminders. */
  resubmit(user: SessionUser, form: TaskForm, id: string) {
    if (this.get(user, id).runs) throw savedAlready()
    return this.save(user, form, id)
  }

  /** Returns the ids that belong to the company. People may have left since they were selected. */
  private existingIds(ids: string[], type: Task['remindedType'], companyId: string) {
    const { departments, accounts } = this.services.people
    if (type === 1) return ids.includes(companyId) ? [companyId] : []
    const where = { id: ids }
    return type === 2
      ? departments.ids({ companyId, where })
      : accounts.ids({ companyId, where: { ...where, ...colleagues } })
  }

  private hasPeople = ({ reminded, remindedType }: Task, company: string) =>
    this.existingIds(reminded, remindedType, company).length > 0

  private store(user: SessionUser, changes: Task | Pick<Task, 'status'>, former?: Stored<Task>) {
    const { now, jobQueue } = this.services
    const task = { ...former, ...changes } as Task
    const isOn = task.status === 0
    if (isOn && !this.hasPeople(task, user.companyId)) throw nobodyToRemind()
    const next = nextReminderAt(task, now())
    if (task.status !== 1) this.checkSchedule(task, next)
    // The task keeps its count of reminders while it stays on, unless their maximum is changed.
    const keepsCount = former?.status === 0 && isOn && former.executeNumber === task.executeNumber
    const runs = keepsCount ? former.runs : 0
    const { id } = former
      ? this.records.change(former.id, { ...changes, runs })!
      : this.records.insert(
          { ...task, runs },
          { companyId: user.companyId, ownerId: user.userId, createdAt: now() },
        )
    // A task that is due runs at once, not in a job, so that the phone's next request returns its new state.
    const isDue = isOn && next! <= now()
    jobQueue.schedule(taskJob, id, isOn && !isDue ? next : undefined)
    if (isDue) this.run(id)
    return id
  }

  private checkSchedule({ timeType, cronExpression, done, remindMethod, status }: Task, next = 0) {
    const { now, settings } = this.services
    const isPast = timeType === 5 && (cronExpression === done || next < now() - maxDelay)
    if (!next || (isPast && status === 0)) throw new Refused('请选择触发时间')
    if (!remindMethod && status === 0) throw new Refused('请选择提醒方式')
    if (remindMethod === '2' && !isLoopback(settings)) throw new Refused('短信服务未开通，请联系管理员')
  }

  remove(user: SessionUser, id: string) {
    this.records.remove(this.get(user, id).id)
    this.services.jobQueue.schedule(taskJob, id)
  }

  members(user: SessionUser, { periodicTaskId, userName, ...page }: MembersQuery): Page<RemindedUser> {
    const { remindedType, reminded } = this.get(user, periodicTaskId)
    const { list, total } = this.services.people.accounts.page(page, {
      where: { id: remindedType === 3 ? reminded : [], nickName: { contains: userName }, ...colleagues },
      isOldestFirst: true,
    })
    return {
      list: list.map(({ id, nickName }) => ({
        periodicTaskRemindedUserId: `${periodicTaskId}_${id}`,
        periodicTaskId,
        userId: id,
        userName: nickName,
      })),
      total,
    }
  }

  removeMember(user: SessionUser, memberId: string) {
    const [taskId, userId] = memberId.split('_')
    const task = this.get(user, taskId)
    const reminded = task.reminded.filter(one => one !== userId)
    const isOff = task.status === 0 && !this.hasPeople({ ...task, reminded }, task.companyId)
    this.records.change(task, { reminded, status: isOff ? 1 : task.status })
    if (isOff) this.services.jobQueue.schedule(taskJob, task.id)
  }

  /** Runs a task that is due. Reminders that were missed while the server was down are sent once. */
  private run(id: string) {
    const task = this.records.get(id)
    if (task?.status !== 0) return
    const { now, jobQueue } = this.services
    const runs = task.runs + 1
    const isLast = task.timeType === 5 || (task.executeMethod === 2 && runs >= task.executeNumber)
    const isOver = isLast || !this.hasPeople(task, task.companyId)
    const done = task.timeType === 5 ? task.cronExpression : undefined
    this.records.change(id, { runs, done, status: isOver ? 1 : 0 })
    if (!isOver) jobQueue.schedule(taskJob, id, nextReminderAt(task, now()))
    this.remind(task)
  }

  private remind(task: Stored<Task>) {
    const { jobQueue, chat, settings } = this.services
    const notice = this.noticeOf(task)
    const hasText = task.remindMethod.includes('2') && isLoopback(settings)
    if (hasText)
      jobQueue.enqueueAll(
        textJob,
        notice.to.map(userId => `${task.id} ${userId}`),
      )
    if (!hasText || task.remindMethod.includes('1')) chat.notify(notice)
  }

  /** There is no SMS gateway, so messages are printed on the console. */
  private sendText(taskId: string, userId: string) {
    const task = this.records.get(taskId)
    const user = this.services.people.user(userId)
    if (task && user) console.log(`${user.phonenumber} 的短信：${task.content}`)
  }

  /** Returns the notice for the selected people, or for all who are in the selected company or departments now. */
  noticeOf({ companyId, remindedType, reminded, content, linkUrl }: Stored<Task>) {
    const selected = { 1: {}, 2: { deptId: this.withSubdepartments(reminded) }, 3: { id: reminded } }[
      remindedType
    ]
    return {
      to: this.services.people.accounts.ids({ companyId, where: { ...selected, ...colleagues } }),
      description: 'periodic_task_reminded' as const,
      data: { content: toHtml(content), linkUrl },
    }
  }

  private withSubdepartments(departments: string[]): string[] {
    const subdepartments = this.services.people.departments.ids({ where: { parentId: departments } })
    return subdepartments.length ? [...departments, ...this.withSubdepartments(subdepartments)] : departments
  }
}

/** Returns the end of a day, or of a second if the text has a time. */
const endOf = (text?: string) => (text ? toTimestamp(text.padEnd(19, ' 23:59:59')) + 999 : undefined)

export const periodicTasksOf = defineDomain(services => new PeriodicTasks(services))
