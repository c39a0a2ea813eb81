import type { TodoCounts, TodoStatus } from '../../src/api/records/todos'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate, timeToDate } from '../../src/app/formatting/dates'
import { parseUserCode } from '../../src/app/people/organization'
import { yieldIfNeeded } from '../../src/app/timing'
import { statusChip } from '../../src/features/todos/statusList'
import { Refused, savedAlready } from '../http/responses'
import { askToReassign, inherit } from '../leavers'
import { groupBy } from '../people'
import {
  newId,
  Records,
  type Filter,
  type Involvement,
  type PageQuery,
  type Stored,
} from '../storage/records'
import { periodText } from '../texts'
import type { Services } from '../services'
import { TodoNotifier } from './todoNotifier'
import { TodoRows } from './rows'
import { statusAfterReport, withOverdue, openStatus } from './status'
import { contentOf, todoIdOf, type Content, type Job, type NewTodo, type Review, type Todo } from './todo'

export interface TodosFilter {
  /**
   * 1 sent or received, 2 sent, 3 received, 4 shared with certain people, 6 shared with others than
   * `excludedObjectId`.
   */
  showType: 1 | 2 | 3 | 4 | 6
  status?: TodoStatus
  type?: 1 | 2
  contentType?: 1 | 2
  content?: string
  chatWithId?: string[]
  /** The open chat: the chat account of the other person, or the group in `imGroup`. */
  chatWithCode?: string
  imGroup?: string
  excludedObjectId?: string[]
}

const newJobs = (todoId: string, count: number, recievers: string[], voucher?: string) =>
  recievers.map((reciever, index): Job => ({
    id: `${todoId}-${count + index + 1}`,
    reciever,
    status: 1,
    schedule: 0,
    voucher,
  }))

/** Whether the receiver still has to work on the job. */
const isOpen = ({ status }: Job) => [1, 2, 5].includes(status)

const missingTodo = () => new Refused('该工单不存在或您无权查看')

function jobOf({ jobs }: Todo, jobId: string) {
  const job = jobs.find(({ id }) => id === jobId)
  if (!job) throw missingTodo()
  return job
}

const peopleOf = ({ createId, jobs }: Stored<Todo>) => [createId, ...jobs.map(({ reciever }) => reciever)]

/** Receivers find a to-do by the status of their own job, senders by that of any job. */
function indexEntriesOf({ createId, jobs }: Stored<Todo>): Involvement[] {
  // These texts are created once for thousands of entries.
  const [withSender, any] = [`with ${createId}`, [0, 1, 2, 3, 4, 5, 6].map(status => `any ${status}`)]
  const sender = [...new Set(jobs.map(({ status }) => status))].flatMap(status => [
    { person: createId, role: `sender ${status}` },
    { person: createId, role: any[status] },
  ])
  return [
    { person: createId, role: 'sender' },
    ...sender,
    ...jobs.map(({ reciever }) => ({ person: createId, role: `with ${reciever}` })),
    ...jobs.flatMap(({ reciever, status }) => [
      { person: reciever, role: 'receiver', state: status },
      { person: reciever, role: any[status] },
      { person: reciever, role: withSender },
    ]),
  ]
}

/** To-dos that people give to each other, with their permissions and notifications. */
export class Todos {
  readonly records
  private readonly rows
  private readonly notifier

  constructor(private readonly services: Services) {
    const { db, jobQueue } = services
    this.records = new Records<Todo>(db, 'task', {
      fields: ['type', 'contentType', 'content', 'demandStartTime', 'demandEndTime'],
      people: indexEntriesOf,
      isUnlimited: true,
      searchTexts: todo => [todo.content, todo.description, ...this.namesOf(peopleOf(todo))],
    })
    this.rows = new TodoRows(services)
    this.notifier = new TodoNotifier(services, this.records)
    jobQueue.on('task overdue', id => this.markOverdue(id))
    jobQueue.on('task joining', id => {
      const todo = this.records.get(id)
      if (todo?.waiting)
        this.addReceivers(
          todo,
          todo.waiting.map(({ reciever }) => reciever),
        )
    })
    services.access.add('task', {
      find: this.find,
      read: this.isConcerned,
      change: this.isSender,
      name: () => '工单事项',
    })
    inherit(services, '待办', this.records, { openRecords: this.openOf })
    askToReassign(services, '请转派其负责的工单事项', leaver =>
      this.records
        .pluck(['content', 'createId'], {
          people: { person: leaver, role: 'receiver', state: [1, 2, 5] },
          where: { type: 1 },
        })
        .map(({ content, createId }) => ({ title: content, assignerId: createId })),
    )
    services.search.add('工单', {
      records: this.records,
      readable: ({ userId }) => ({ people: { person: userId } }),
      dayField: 'demandEndTime',
      firstDayField: 'demandStartTime',
      show: ({ demandStartTime, demandEndTime, createId, jobs, description }) => ({
        // Without the people's names, which would follow those in `facts`.
        content: description,
        facts: {
          时间: periodText(demandStartTime, demandEndTime),
          状态: [...new Set(jobs.map(({ status }) => statusChip(status).label))].join('、'),
          发起人: [createId],
          负责人: jobs.map(({ reciever }) => reciever),
          待处理人: jobs.filter(isOpen).map(({ reciever }) => reciever),
        },
      }),
    })
  }

  private get time() {
    return formatDate(this.services.now())
  }

  /** Returns the first 20 names, since search texts have no space for thousands. */
  private namesOf = (userIds: string[]) =>
    userIds.slice(0, 20).map(id => this.services.people.accounts.get(id)?.nickName ?? '')

  // ---- Reading

  /** `id` is that of the to-do or of one of its jobs. */
  find = (id: string) => this.records.get(todoIdOf(id))

  isSender = ({ createId }: Stored<Todo>, { userId }: Pick<SessionUser, 'userId'>) => createId === userId

  isConcerned = (todo: Stored<Todo>, user: Pick<SessionUser, 'userId'>) =>
    this.isSender(todo, user) || todo.jobs.some(({ reciever }) => reciever === user.userId)

  /** Returns a to-do that the user has sent or received. `id` may also be that of a receiver's deleted job. */
  private findConcerning(user: SessionUser, id: string) {
    const todo = this.find(id)
    if (!todo || !this.isConcerned(todo, user)) throw missingTodo()
    return todo
  }

  private findSentBy(user: SessionUser, id: string) {
    const todo = this.findConcerning(user, id)
    if (!this.isSender(todo, user)) throw new Refused('只有发起人可以操作')
    return todo
  }

  /** Returns the people with whom the listed to-dos are shared, or undefined if the list isn't limited to people. */
  private otherIds({ userId, userCode, companyId }: SessionUser, search: TodosFilter) {
    const { people, chat } = this.services
    if (search.showType === 6) {
      const excluded = new Set(search.excludedObjectId)
      return people.accounts.ids({ companyId }).filter(id => !excluded.has(id))
    }
    if (search.showType !== 4) return
    const codes = search.imGroup
      ? chat.groups.memberIDs(userCode, search.imGroup)
      : [search.chatWithCode ?? []].flat()
    const inChat = codes.map(code => parseUserCode(code).userId).filter(id => id !== userId)
    return [...(search.chatWithId ?? []), ...inChat]
  }

  private filter(user: SessionUser, search: TodosFilter, status = search.status): Filter<Todo> {
    const { type, contentType, content } = search
    const person = user.userId
    const others = this.otherIds(user, search)
    // Users who search for to-dos shared with themselves get those that they have received.
    const isOwn = search.showType === 4 && others?.join() === person
    const any = { role: status && `any ${status}` }
    const received = { role: 'receiver', state: status }
    const sent = { role: status ? `sender ${status}` : 'sender' }
    const mine = { 1: any, 2: sent, 3: received, 4: isOwn ? received : any, 6: any }[search.showType]
    const withOthers = others && !isOwn ? [{ person, role: others.map(id => `with ${id}`) }] : []
    return {
      people: [{ person, ...mine }, ...withOthers],
      where: { type, contentType, content: content ? { contains: content } : undefined },
    }
  }

  /** Returns a filter for the sender's work orders that others work on, or that wait for a review. */
  openOf = (sender: string): Filter<Todo> => ({
    people: { person: sender, role: [1, 2, 3, 5].map(status => `sender ${status}`) },
    where: { type: 1 },
    exceptIds: this.records
      .list({ people: { person: sender, role: `with ${sender}` } })
      .flatMap(({ id, jobs }) => (jobs.every(({ reciever }) => reciever === sender) ? id : [])),
  })

  /** Newest first. */
  page = (user: SessionUser, search: TodosFilter & PageQuery) =>
    this.records.lazyPage(search, this.filter(user, search), todo => this.rows.show(todo, user))

  async counts(user: SessionUser, search: TodosFilter): Promise<TodoCounts> {
    const count = async (status: TodoStatus) => {
      await yieldIfNeeded()
      return this.records.count(this.filter(user, search, status))
    }
    return {
      noStarted: await count(1),
      inProgress: await count(2),
      completed: await count(3),
      overdue: await count(5),
    }
  }

  details(user: SessionUser, jobId: string) {
    const todo = this.findConcerning(user, jobId)
    return this.rows.details(todo, jobOf(todo, jobId), user)
  }

  /** Returns all receivers, while lists and details only have the first ones. */
  receiversOf = (user: SessionUser, jobId: string) =>
    this.rows.toReceivers(user, this.findConcerning(user, jobId).jobs)

  // ---- Changing

  /** Receivers may be visitors, but not people who have left. */
  private checkReceivers(companyId: string, userIds: string[]) {
    const { accounts } = this.services.people
    const activeCount = accounts.count({ companyId, where: { id: userIds, gone: false } })
    if (activeCount < userIds.length) throw new Refused('负责人中有人已离职，请重新选择')
  }

  /** Creates a to-do with one job for each receiver, and returns the id of the first job. */
  add({ companyId }: SessionUser, todo: NewTodo) {
    this.checkReceivers(companyId, todo.recievers)
    // For to-dos from approvals, the requester may have left in the meantime.
    const sender = this.services.people.selfOrSuccessorId(todo.sender) ?? todo.sender
    const created = this.insert(companyId, { ...todo, sender })
    // No page leads to a list of to-dos, so people are also told of those that they create for themselves.
    this.notifyOfNew('', created, created.jobs)
    return created.jobs[0].id
  }

  /** Updates the to-do of an earlier submit. Its id stays, since notices link to it. */
  resubmit({ userId }: SessionUser, firstJob: string, todo: NewTodo) {
    const former = this.find(firstJob)
    if (!former || former.jobs.some(({ status, schedule }) => status > 1 || schedule)) throw savedAlready()
    const { recievers, voucher } = todo
    this.checkReceivers(former.companyId, recievers)
    const [chosenIds, formerIds] = [recievers, former.jobs.map(({ reciever }) => reciever)].map(
      ids => new Set(ids),
    )
    const remainingJobs = former.jobs.filter(({ reciever }) => chosenIds.has(reciever))
    this.notifier.notifyOfRemoval(
      former,
      former.jobs.filter(({ reciever }) => !chosenIds.has(reciever)),
    )
    const addedJobs = newJobs(
      former.id,
      former.jobCount,
      recievers.filter(id => !formerIds.has(id)),
    )
    const saved = this.save(former, {
      ...contentOf(todo),
      voucher: voucher || undefined,
      jobs: [...remainingJobs, ...addedJobs],
      jobCount: former.jobCount + addedJobs.length,
    })
    this.notifyOfNew(userId, saved, addedJobs)
    this.notifyOfDeadline(userId, saved, remainingJobs, former)
    return saved.jobs[0].id
  }

  insert(companyId: string, { sender, recievers, voucher, ...content }: NewTodo) {
    const id = newId()
    const jobs = newJobs(id, 0, recievers)
    const todo = { ...content, voucher: voucher || undefined, jobs, jobCount: jobs.length }
    const created = this.records.insert(
      todo,
      { companyId, ownerId: sender, createdAt: this.services.now() },
      id,
    )
    this.scheduleDeadline(created)
    return created
  }

  join(user: SessionUser, jobId: string, userIds: string[]) {
    const todo = this.findSentBy(user, jobId)
    const formerIds = new Set(todo.jobs.map(({ reciever }) => reciever))
    const addedIds = userIds.filter(id => !formerIds.has(id))
    this.checkReceivers(todo.companyId, addedIds)
    this.addReceivers(todo, addedIds)
    return todo.jobs[0].id
  }

  private addReceivers(todo: Stored<Todo>, recievers: string[]) {
    // New receivers don't get the `voucher` that was added for the first ones.
    const jobs = newJobs(todo.id, todo.jobCount, recievers, '')
    const jobCount = todo.jobCount + jobs.length
    const saved = this.save(todo, { jobs: [...todo.jobs, ...jobs], jobCount, waiting: undefined })
    this.notifyOfNew(todo.createId, saved, jobs)
  }

  private notifyOfNew(doerId: string, { type }: Todo, jobs: Job[]) {
    // Quick notes require no action yet.
    if (type === 1) this.notifier.notifyReceivers('task job', jobs, doerId)
  }

  private notifyOfDeadline(doerId: string, todo: Todo, jobs: Job[], former: Todo) {
    if (todo.demandEndTime !== former.demandEndTime)
      this.notifier.notifyReceivers('task job with another end', jobs.filter(isOpen), doerId)
  }

  private save(todo: Stored<Todo>, changes: Partial<Todo>) {
    const saved = this.records.change(todo, changes)!
    this.scheduleDeadline(saved)
    return saved
  }

  private saveJobs(todo: Stored<Todo>, jobs: Job[], changes: Partial<Job>) {
    const changed = new Set(jobs)
    this.save(todo, { jobs: todo.jobs.map(job => (changed.has(job) ? { ...job, ...changes } : job)) })
  }

  /** Stores a receiver's report on their own job. Senders can reopen jobs. */
  report(
    user: SessionUser,
    jobId: string,
    report: { status: TodoStatus; oldStatus?: TodoStatus; schedule: number; voucher: string },
  ) {
    const todo = this.findConcerning(user, jobId)
    const job = jobOf(todo, jobId)
    const isSender = this.isSender(todo, user)
    const isReceiver = job.reciever === user.userId
    if (!isSender && !isReceiver) throw new Refused('只有发起人和负责人可以操作')
    if (job.status === 6) throw new Refused('工单已复核')
    const { status, oldStatus, schedule, voucher } = report
    const isReopening = isSender && status <= 2
    if (job.status === 4 && status !== 4 && !isReopening) throw new Refused('工单已取消')
    const isOver = this.isOver(todo)
    if (!isReceiver) {
      // If the sender has not changed the status, the receiver's newer one stays.
      if (!isReopening || status === oldStatus) return
      this.saveJobs(todo, [job], { status: withOverdue(status, isOver) })
      if (!isOpen(job)) this.notifier.notifyReceivers('task job sent back', [job], user.userId)
      return
    }
    // A reopened job may still have 100 % progress, which would finish it again.
    const reopensOwnJob = isReopening && status !== oldStatus && !isOpen(job)
    const next = reopensOwnJob ? withOverdue(status, isOver) : statusAfterReport(job, report, isOver)
    this.saveJobs(todo, [job], { status: next, schedule: next === 3 ? 100 : schedule, voucher })
    if (next === 3 && job.status !== 3 && !isSender)
      this.notifier.notifySender(todo, job, { type: 1, hint: '工单待复核' })
  }

  private isOver = ({ demandEndTime }: Content) => !!demandEndTime && demandEndTime <= this.time

  /** Changes a to-do. Overdue jobs are open again if the new end is in the future. */
  edit(user: SessionUser, jobId: string, changes: Partial<Content>) {
    const todo = this.findSentBy(user, jobId)
    const isOver = this.isOver({ ...todo, ...changes })
    const jobs = todo.jobs.map(job =>
      job.status === 5 && !isOver ? { ...job, status: openStatus(job) } : job,
    )
    const saved = this.save(todo, { ...changes, jobs })
    this.notifyOfDeadline(user.userId, saved, jobs, todo)
  }

  /** Changes a flash note (quick note), or turns it into a work order. Receivers may do this too. */
  editNote(user: SessionUser, jobId: string, changes: Partial<Content>) {
    const todo = this.findConcerning(user, jobId)
    if (todo.type !== 2) throw new Refused('该闪记已转为工单')
    const saved = this.save(changes.type === 1 ? this.withActiveSender(todo, user) : todo, changes)
    this.notifyOfNew(user.userId, saved, saved.jobs)
    return jobId
  }

  /** Work orders need a sender who reviews them. If the sender of the note has left, the successor takes over. */
  private withActiveSender(note: Stored<Todo>, { userId }: SessionUser) {
    const sender = this.services.people.selfOrSuccessorId(note.createId) ?? userId
    if (sender === note.createId) return note
    if (sender !== userId) this.notifier.notifySuccessor(sender, note)
    return this.records.handOver(note.id, sender)!
  }

  /** Updates the quick note of an earlier submit, which may have turned it into a work order. */
  resubmitNote(user: SessionUser, jobId: string, changes: Partial<Content>) {
    const todo = this.findConcerning(user, jobId)
    if (todo.type === 2) return this.editNote(user, jobId, changes)
    if (todo.jobs.some(({ status }) => status > 1)) throw savedAlready()
    this.notifyOfDeadline(user.userId, this.save(todo, changes), todo.jobs, todo)
    return jobId
  }

  /** Returns the selected jobs by to-do, so that each to-do is saved once. */
  private groupByTodo(user: SessionUser, jobIds: string[], isAgain = false) {
    return [...groupBy(jobIds, todoIdOf)].map(([todoId, ids]) => {
      const todo = this.findSentBy(user, todoId)
      const jobs = ids.map(id => jobOf(todo, id))
      if (!isAgain && jobs.some(({ status }) => status === 6)) throw new Refused('工单已复核')
      return { todo, jobs }
    })
  }

  cancel(user: SessionUser, jobIds: string[]) {
    for (const { todo, jobs } of this.groupByTodo(user, jobIds)) {
      this.saveJobs(todo, jobs, { status: 4 })
      this.notifier.notifyReceivers('task job cancelled', jobs.filter(isOpen), user.userId)
    }
  }

  /** `isAgain` replaces the review of an earlier submit. */
  review(user: SessionUser, jobIds: string[], review: Review, isAgain = false) {
    const isDone = ({ status }: Job) => status === 3 || (isAgain && status === 6)
    for (const { todo, jobs } of this.groupByTodo(user, jobIds, isAgain)) {
      if (!jobs.every(isDone)) throw new Refused('负责人尚未完成，无法复核')
      this.saveJobs(todo, jobs, { ...review, status: 6 })
    }
    return jobIds
  }

  /** Removes jobs. The id of a to-do means all of its jobs. To-dos without jobs are deleted. */
  remove(user: SessionUser, jobIds: string[]) {
    const removed = new Set(jobIds)
    for (const todoId of new Set(jobIds.map(todoIdOf))) {
      const todo = this.findSentBy(user, todoId)
      const jobs = removed.has(todoId) ? [] : todo.jobs.filter(({ id }) => !removed.has(id))
      if (todo.jobs.some(job => job.schedule > 0 && !jobs.includes(job)))
        throw new Refused('相关负责人已有进度，无法删除！')
      this.notifier.notifyOfRemoval(
        todo,
        todo.jobs.filter(job => isOpen(job) && (removed.has(todoId) || removed.has(job.id))),
      )
      if (jobs.length) this.save(todo, { jobs })
      else this.removeTodo(todoId)
    }
  }

  private removeTodo(todoId: string) {
    this.records.remove(todoId)
    this.services.jobQueue.schedule('task overdue', todoId)
  }

  // ---- Reminders

  private scheduleDeadline(todo: Stored<Todo>) {
    const isOpen = todo.type === 1 && todo.jobs.some(({ status }) => status <= 2)
    const end = isOpen ? timeToDate(todo.demandEndTime)?.getTime() : undefined
    this.services.jobQueue.schedule('task overdue', todo.id, end)
  }

  private markOverdue(id: string) {
    const todo = this.records.get(id)
    const overdueJobs = todo?.jobs.filter(({ status }) => status <= 2)
    if (!todo || !overdueJobs?.length) return
    this.records.change(todo, {
      jobs: todo.jobs.map(job => ({ ...job, status: withOverdue(job.status, true) })),
    })
    this.notifier.notifyReceivers('task job overdue', overdueJobs, todo.createId)
    const names = overdueJobs
      .slice(0, 3)
      .map(({ reciever }) => this.services.people.nameOf(reciever))
      .join('、')
    this.notifier.notifySender(todo, overdueJobs[0], {
      newsType: 1,
      hint: '工单已逾期',
      info: `负责人：${names}${overdueJobs.length > 3 ? `等${overdueJobs.length}人` : ''}`,
    })
  }

  remind(user: SessionUser, jobId: string, desc: string) {
    const todo = this.findConcerning(user, jobId)
    const job = jobOf(todo, jobId)
    if (job.reciever === user.userId) throw new Refused('不能提醒自己')
    if (job.status === 4) throw new Refused('工单已取消')
    if (job.status === 6) throw new Refused('工单已复核')
    if (this.services.people.accounts.get(job.reciever)?.gone) throw new Refused('负责人已离职')
    this.notifier.notify(job.reciever, todo, job, { type: 2, hint: '请尽快处理工单', desc })
    return jobId
  }
}
