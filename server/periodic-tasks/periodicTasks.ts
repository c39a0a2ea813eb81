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
import { nextMoment } from './schedule'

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
  /** Ids of the companies, departments or members, as `remindedType` says. */
  reminded: string[]
  executeNumber: number
  /** How often it has reminded since it was switched on. */
  runs: number
  /** The moment of which it has reminded last, for a task that reminds once. */
  done?: string
  scheduleId: string
}

/** So late a task that reminds once is switched on by mistake: it may be an old draft for a whole company. */
const longestDelay = hour

/** Kinds of jobs: a task that is due, and a text message to one of its people. */
const [taskEntry, textEntry] = ['periodic-task', 'periodic-task-text']

const colleague = { gone: false, visitor: false }

const nobody = () => new Refused('请选择被提醒的公司、部门或成员')

const asHtml = (text: string) => String(html`${text}`).replaceAll('\n', '<br>')

/** Reminders that come back by themselves. Whoever asks is the first argument. */
export class PeriodicTasks {
  readonly records

  constructor(private readonly services: Services) {
    const { db, access, jobQueue } = services
    this.records = new Records<Task>(db, 'periodic-task', {
      fields: ['content', 'status'],
      omittedFields: ['annex'],
    })
    jobQueue.on(taskEntry, id => this.happen(id))
    jobQueue.on(textEntry, subject => this.sendText(...(subject.split(' ') as [string, string])))
    access.add('periodicTask', {
      find: id => this.records.get(id),
      read: this.isOpenTo,
      change: this.isOpenTo,
    })
    inherit(services, '周期事务', this.records, { openRecords: this.onFor })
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
        createdAt: { from: toTimestamp(startTime) || undefined, to: lastMomentOf(endTime) },
        content: { contains: title },
        status,
      },
    }
    return this.records.lazyPage(page, filter, task => this.show(task, true))
  }

  /** What goes on reminding others for someone. */
  onFor = (ownerId: string): Filter<Task> => {
    const isOwn = ({ remindedType, reminded }: Task) => remindedType === 3 && reminded.join() === ownerId
    const on = { where: { status: 0 } }
    const own = this.records.list({ ...on, ownerId }).filter(isOwn)
    return { ...on, exceptIds: own.map(({ id }) => id) }
  }

  open = (user: SessionUser, id: string) => this.show(this.get(user, id))

  private show({ reminded, ...task }: Stored<Task>, isInList = false): PeriodicTask {
    // Members can be thousands: the list leads to a page of them.
    const entries = isInList && task.remindedType === 3 ? [] : this.entriesOf(task.remindedType, reminded)
    const only = (type: Task['remindedType']) => (type === task.remindedType ? entries : [])
    return {
      ...task,
      periodicTaskId: task.id,
      cronExpression: formatDate(nextMoment(task, this.services.now())),
      executeNumber: task.executeNumber || '',
      remindedCompanies: only(1),
      remindedDepts: only(2),
      remindedUsers: only(3),
      remindedUserNames: entries
        .map(({ companyName, deptName, userName }) => companyName ?? deptName ?? userName)
        .join(),
      userName: this.services.people.nameOf(task.createId),
      createTime: formatDate(task.createdAt),
    }
  }

  private entriesOf(type: Task['remindedType'], ids: string[]): RemindedEntry[] {
    const { companies, departments, accounts } = this.services.people
    const chosen = { where: { id: ids }, isOldestFirst: true }
    if (type === 1)
      return companies.list(chosen).map(({ id, companyName }) => ({ companyId: id, companyName }))
    if (type === 2) return departments.list(chosen).map(({ id, name }) => ({ deptId: id, deptName: name }))
    return accounts
      .list({ ...chosen, where: { ...chosen.where, ...colleague } })
      .map(({ id, nickName }) => ({ userId: id, userName: nickName }))
  }

  /** Yields the id of the task: a new one without `id`. */
  save(user: SessionUser, { isSchedule, executeNumber, ...form }: TaskForm, id?: string) {
    const { remindedCompanies, remindedDepts, remindedUsers, ...fields } = form
    const former = id === undefined ? undefined : this.get(user, id)
    // Whoever only switches a task sends no schedule. What else stands there may be older than the task.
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
      reminded: this.known(ids, form.remindedType, user.companyId),
      runs: 0,
    }
    if (!task.reminded.length) throw nobody()
    if (form.executeMethod === 2 && !task.executeNumber) throw new Refused('请输入执行次数')
    return this.store(user, task, former)
  }

  /** A new one whose form comes again with another text, since the answer got lost. */
  resubmit(user: SessionUser, form: TaskForm, id: string) {
    if (this.get(user, id).runs) throw savedAlready()
    return this.save(user, form, id)
  }

  /** Those that are part of the company: people may have left since they were chosen. */
  private known(ids: string[], type: Task['remindedType'], companyId: string) {
    const { departments, accounts } = this.services.people
    if (type === 1) return ids.includes(companyId) ? [companyId] : []
    const where = { id: ids }
    return type === 2
      ? departments.ids({ companyId, where })
      : accounts.ids({ companyId, where: { ...where, ...colleague } })
  }

  private hasPeople = ({ reminded, remindedType }: Task, company: string) =>
    this.known(reminded, remindedType, company).length > 0

  private store(user: SessionUser, changes: Task | Pick<Task, 'status'>, former?: Stored<Task>) {
    const { now, jobQueue } = this.services
    const task = { ...former, ...changes } as Task
    const isOn = task.status === 0
    if (isOn && !this.hasPeople(task, user.companyId)) throw nobody()
    const next = nextMoment(task, now())
    if (task.status !== 1) this.check(task, next)
    // A task that stays on goes on counting, unless it is given another number.
    const goesOn = former?.status === 0 && isOn && former.executeNumber === task.executeNumber
    const runs = goesOn ? former.runs : 0
    const { id } = former
      ? this.records.change(former.id, { ...changes, runs })!
      : this.records.insert(
          { ...task, runs },
          { companyId: user.companyId, ownerId: user.userId, createdAt: now() },
        )
    // What is due happens at once, not in a job: the list that the phone loads next shows how the task stands.
    const isDue = isOn && next! <= now()
    jobQueue.schedule(taskEntry, id, isOn && !isDue ? next : undefined)
    if (isDue) this.happen(id)
    return id
  }

  private check({ timeType, cronExpression, done, remindMethod, status }: Task, next = 0) {
    const { now, settings } = this.services
    const isPast = timeType === 5 && (cronExpression === done || next < now() - longestDelay)
    if (!next || (isPast && status === 0)) throw new Refused('请选择触发时间')
    if (!remindMethod && status === 0) throw new Refused('请选择提醒方式')
    if (remindMethod === '2' && !isLoopback(settings)) throw new Refused('短信服务未开通，请联系管理员')
  }

  remove(user: SessionUser, id: string) {
    this.records.remove(this.get(user, id).id)
    this.services.jobQueue.schedule(taskEntry, id)
  }

  members(user: SessionUser, { periodicTaskId, userName, ...page }: MembersQuery): Page<RemindedUser> {
    const { remindedType, reminded } = this.get(user, periodicTaskId)
    const { list, total } = this.services.people.accounts.page(page, {
      where: { id: remindedType === 3 ? reminded : [], nickName: { contains: userName }, ...colleague },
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
    // Without anybody to remind it would stay on for nothing.
    const isOff = task.status === 0 && !this.hasPeople({ ...task, reminded }, task.companyId)
    this.records.change(task, { reminded, status: isOff ? 1 : task.status })
    if (isOff) this.services.jobQueue.schedule(taskEntry, task.id)
  }

  /** Its time has come. What fell due while the server was down comes once. */
  private happen(id: string) {
    const task = this.records.get(id)
    if (task?.status !== 0) return
    const { now, jobQueue } = this.services
    const runs = task.runs + 1
    const isLast = task.timeType === 5 || (task.executeMethod === 2 && runs >= task.executeNumber)
    // The last one to remind may have left.
    const isOver = isLast || !this.hasPeople(task, task.companyId)
    const done = task.timeType === 5 ? task.cronExpression : undefined
    this.records.change(id, { runs, done, status: isOver ? 1 : 0 })
    if (!isOver) jobQueue.schedule(taskEntry, id, nextMoment(task, now()))
    this.remind(task)
  }

  private remind(task: Stored<Task>) {
    const { jobQueue, chat, settings } = this.services
    const notice = this.noticeOf(task)
    const hasText = task.remindMethod.includes('2') && isLoopback(settings)
    if (hasText)
      jobQueue.enqueueAll(
        textEntry,
        notice.to.map(userId => `${task.id} ${userId}`),
      )
    if (!hasText || task.remindMethod.includes('1')) chat.notify(notice)
  }

  /** There is no line to a phone network: text messages show on the console of this machine. */
  private sendText(taskId: string, userId: string) {
    const task = this.records.get(taskId)
    const user = this.services.people.user(userId)
    if (task && user) console.log(`${user.phonenumber} 的短信：${task.content}`)
  }

  /** What it says in the chat, to whoever belongs to the chosen ones now. */
  noticeOf({ companyId, remindedType, reminded, content, linkUrl }: Stored<Task>) {
    const chosen = { 1: {}, 2: { deptId: this.withBelow(reminded) }, 3: { id: reminded } }[remindedType]
    return {
      to: this.services.people.accounts.ids({ companyId, where: { ...chosen, ...colleague } }),
      description: 'periodic_task_reminded' as const,
      data: { content: asHtml(content), linkUrl },
    }
  }

  private withBelow(departments: string[]): string[] {
    const below = this.services.people.departments.ids({ where: { parentId: departments } })
    return below.length ? [...departments, ...this.withBelow(below)] : departments
  }
}

/** Of a moment or a day, which counts to its end. */
const lastMomentOf = (text?: string) => (text ? toTimestamp(text.padEnd(19, ' 23:59:59')) + 999 : undefined)

export const periodicTasksOf = defineDomain(services => new PeriodicTasks(services))
