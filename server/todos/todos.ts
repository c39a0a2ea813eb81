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
import { reported, settled, takenUp } from './status'
import { contentOf, todoIdOf, type Content, type Job, type NewTodo, type Review, type Todo } from './todo'

/** What a list of tasks is asked for. */
export interface Search {
  /** 1 sent or received, 2 sent, 3 received, 4 with some people at the other end, 6 with others than these. */
  showType: 1 | 2 | 3 | 4 | 6
  status?: TodoStatus
  type?: 1 | 2
  contentType?: 1 | 2
  content?: string
  chatWithId?: string[]
  /** The chat account of the other in the open chat, or its group. */
  chatWithCode?: string
  imGroup?: string
  excludedObjectId?: string[]
}

const newJobs = (taskId: string, count: number, recievers: string[], voucher?: string) =>
  recievers.map((reciever, index): Job => ({
    id: `${taskId}-${count + index + 1}`,
    reciever,
    status: 1,
    schedule: 0,
    voucher,
  }))

/** Whoever has this to do still works on it, or should. */
const isOpen = ({ status }: Job) => [1, 2, 5].includes(status)

const missing = () => new Refused('该工单不存在或您无权查看')

function jobOf({ jobs }: Todo, jobId: string) {
  const job = jobs.find(({ id }) => id === jobId)
  if (!job) throw missing()
  return job
}

const peopleOf = ({ createId, jobs }: Stored<Todo>) => [createId, ...jobs.map(({ reciever }) => reciever)]

/** In a list everyone finds a task by the status of their own job, its sender by that of any. */
function involved({ createId, jobs }: Stored<Todo>): Involvement[] {
  // Thousands share these texts.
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

/** What people hand to each other to do: who may do what with it, and who hears of it. */
export class Todos {
  readonly records
  private readonly rows
  private readonly news

  constructor(private readonly services: Services) {
    const { db, jobQueue } = services
    this.records = new Records<Todo>(db, 'task', {
      fields: ['type', 'contentType', 'content', 'demandStartTime', 'demandEndTime'],
      people: involved,
      isUnlimited: true,
      searchTexts: task => [task.content, task.description, ...this.namesOf(peopleOf(task))],
    })
    this.rows = new TodoRows(services)
    this.news = new TodoNotifier(services, this.records)
    jobQueue.on('task overdue', id => this.runOut(id))
    jobQueue.on('task joining', id => {
      const task = this.records.get(id)
      if (task?.waiting)
        this.takeIn(
          task,
          task.waiting.map(({ reciever }) => reciever),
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
      show: ({ demandStartTime, demandEndTime, createId, jobs }) => ({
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

  /** Of thousands of people the first 20: the texts of a task have no place for more. */
  private namesOf = (userIds: string[]) =>
    userIds.slice(0, 20).map(id => this.services.people.accounts.get(id)?.nickName ?? '')

  // ---- Finding

  /** The task that a job belongs to, or that is called so itself. */
  find = (id: string) => this.records.get(todoIdOf(id))

  isSender = ({ createId }: Stored<Todo>, { userId }: Pick<SessionUser, 'userId'>) => createId === userId

  isConcerned = (task: Stored<Todo>, user: Pick<SessionUser, 'userId'>) =>
    this.isSender(task, user) || task.jobs.some(({ reciever }) => reciever === user.userId)

  /** Any of its jobs names a task, also one that was deleted since. */
  private concerning(user: SessionUser, id: string) {
    const task = this.find(id)
    if (!task || !this.isConcerned(task, user)) throw missing()
    return task
  }

  private sentBy(user: SessionUser, id: string) {
    const task = this.concerning(user, id)
    if (!this.isSender(task, user)) throw new Refused('只有发起人可以操作')
    return task
  }

  /** Those at the other end of what a list shows; nothing when it does not go by them. */
  private others({ userId, userCode, companyId }: SessionUser, search: Search) {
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

  private filter(user: SessionUser, search: Search, status = search.status): Filter<Todo> {
    const { type, contentType, content } = search
    const person = user.userId
    const others = this.others(user, search)
    // With oneself at the other end are those that one has received.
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

  /** What others still have to do for someone. Flash notes ask for nothing. */
  openOf = (sender: string): Filter<Todo> => ({
    people: { person: sender, role: [1, 2, 3, 5].map(status => `sender ${status}`) },
    where: { type: 1 },
    exceptIds: this.records
      .list({ people: { person: sender, role: `with ${sender}` } })
      .flatMap(({ id, jobs }) => (jobs.every(({ reciever }) => reciever === sender) ? id : [])),
  })

  /** The newest first. */
  page = (user: SessionUser, search: Search & PageQuery) =>
    this.records.lazyPage(search, this.filter(user, search), task => this.rows.show(task, user))

  /** Counts go by the same conditions as the list, whatever status it shows. */
  async counts(user: SessionUser, search: Search): Promise<TodoCounts> {
    const count = async (status: TodoStatus) => {
      // Other requests get their turn in between.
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
    const task = this.concerning(user, jobId)
    return this.rows.details(task, jobOf(task, jobId), user)
  }

  /** All of them, where lists and details have the first. */
  receiversOf = (user: SessionUser, jobId: string) =>
    this.rows.showJobs(user, this.concerning(user, jobId).jobs)

  // ---- Changing

  /** Work may go to visitors too, but not to people who have left. */
  private checkReceivers(companyId: string, userIds: string[]) {
    const { accounts } = this.services.people
    const here = accounts.count({ companyId, where: { id: userIds, gone: false } })
    if (here < userIds.length) throw new Refused('负责人中有人已离职，请重新选择')
  }

  /** Gives the id of the first job. */
  add({ companyId, userId }: SessionUser, task: NewTodo) {
    this.checkReceivers(companyId, task.recievers)
    // Some come of an approval whose sponsor has left meanwhile.
    const sender = this.services.people.selfOrSuccessorId(task.sender) ?? task.sender
    const kept = this.insert(companyId, { ...task, sender })
    this.tellOfNew(userId, kept, kept.jobs)
    return kept.jobs[0].id
  }

  /** Its form comes again with another text, since the answer got lost. What receivers were told leads to it still. */
  resubmit({ userId }: SessionUser, firstJob: string, task: NewTodo) {
    const former = this.find(firstJob)
    if (!former || former.jobs.some(({ status, schedule }) => status > 1 || schedule)) throw savedAlready()
    const { recievers, voucher } = task
    this.checkReceivers(former.companyId, recievers)
    const [chosen, present] = [recievers, former.jobs.map(({ reciever }) => reciever)].map(
      ids => new Set(ids),
    )
    const kept = former.jobs.filter(({ reciever }) => chosen.has(reciever))
    this.news.tellOfRemoval(
      former,
      former.jobs.filter(({ reciever }) => !chosen.has(reciever)),
    )
    const joining = newJobs(
      former.id,
      former.jobCount,
      recievers.filter(id => !present.has(id)),
    )
    const saved = this.save(former, {
      ...contentOf(task),
      voucher: voucher || undefined,
      jobs: [...kept, ...joining],
      jobCount: former.jobCount + joining.length,
    })
    this.tellOfNew(userId, saved, joining)
    this.tellOfEnd(userId, saved, kept, former)
    return saved.jobs[0].id
  }

  insert(companyId: string, { sender, recievers, voucher, ...content }: NewTodo) {
    const id = newId()
    const jobs = newJobs(id, 0, recievers)
    const task = { ...content, voucher: voucher || undefined, jobs, jobCount: jobs.length }
    const kept = this.records.insert(task, { companyId, ownerId: sender, createdAt: this.services.now() }, id)
    this.planEnd(kept)
    return kept
  }

  /** More people get the same to do. */
  join(user: SessionUser, jobId: string, userIds: string[]) {
    const task = this.sentBy(user, jobId)
    const present = new Set(task.jobs.map(({ reciever }) => reciever))
    const joining = userIds.filter(id => !present.has(id))
    this.checkReceivers(task.companyId, joining)
    this.takeIn(task, joining)
    return task.jobs[0].id
  }

  private takeIn(task: Stored<Todo>, recievers: string[]) {
    // The proof of the first ones is not theirs.
    const jobs = newJobs(task.id, task.jobCount, recievers, '')
    const jobCount = task.jobCount + jobs.length
    const saved = this.save(task, { jobs: [...task.jobs, ...jobs], jobCount, waiting: undefined })
    this.tellOfNew(task.createId, saved, jobs)
  }

  private tellOfNew(doer: string, { type }: Todo, jobs: Job[]) {
    // A flash note asks for nothing yet.
    if (type === 1) this.news.tellReceivers('task job', jobs, doer)
  }

  private tellOfEnd(doer: string, task: Todo, jobs: Job[], former: Todo) {
    if (task.demandEndTime !== former.demandEndTime)
      this.news.tellReceivers('task job with another end', jobs.filter(isOpen), doer)
  }

  private save(task: Stored<Todo>, changes: Partial<Todo>) {
    const saved = this.records.change(task, changes)!
    this.planEnd(saved)
    return saved
  }

  private saveJobs(task: Stored<Todo>, jobs: Job[], changes: Partial<Job>) {
    const changed = new Set(jobs)
    this.save(task, { jobs: task.jobs.map(job => (changed.has(job) ? { ...job, ...changes } : job)) })
  }

  /** A receiver reports on the own job; the sender sets it going again. */
  report(
    user: SessionUser,
    jobId: string,
    report: { status: TodoStatus; oldStatus?: TodoStatus; schedule: number; voucher: string },
  ) {
    const task = this.concerning(user, jobId)
    const job = jobOf(task, jobId)
    const isSender = this.isSender(task, user)
    const isReceiver = job.reciever === user.userId
    if (!isSender && !isReceiver) throw new Refused('只有发起人和负责人可以操作')
    if (job.status === 6) throw new Refused('工单已复核')
    const { status, oldStatus, schedule, voucher } = report
    const revives = isSender && status <= 2
    if (job.status === 4 && status !== 4 && !revives) throw new Refused('工单已取消')
    const isOver = this.isOver(task)
    if (!isReceiver) {
      // With a status that the sender has not touched, the receiver's newer one stands.
      if (!revives || status === oldStatus) return
      this.saveJobs(task, [job], { status: settled(status, isOver) })
      if (!isOpen(job)) this.news.tellReceivers('task job sent back', [job], user.userId)
      return
    }
    // With all of its progress it would be done again.
    const takesUp = revives && status !== oldStatus && !isOpen(job)
    const next = takesUp ? settled(status, isOver) : reported(job, report, isOver)
    this.saveJobs(task, [job], { status: next, schedule: next === 3 ? 100 : schedule, voucher })
    if (next === 3 && job.status !== 3 && !isSender)
      this.news.tellSender(task, job, { type: 1, hint: '工单待复核' })
  }

  private isOver = ({ demandEndTime }: Content) => !!demandEndTime && demandEndTime <= this.time

  /** The sender changes the task. A later end takes back that its jobs were overdue. */
  edit(user: SessionUser, jobId: string, changes: Partial<Content>) {
    const task = this.sentBy(user, jobId)
    const isOver = this.isOver({ ...task, ...changes })
    const jobs = task.jobs.map(job => (job.status === 5 && !isOver ? { ...job, status: takenUp(job) } : job))
    const saved = this.save(task, { ...changes, jobs })
    this.tellOfEnd(user.userId, saved, jobs, task)
  }

  /** The receivers of a flash note may change it too, and make it a work order. */
  editNote(user: SessionUser, jobId: string, changes: Partial<Content>) {
    const task = this.concerning(user, jobId)
    if (task.type !== 2) throw new Refused('该闪记已转为工单')
    const saved = this.save(changes.type === 1 ? this.inCharge(task, user) : task, changes)
    this.tellOfNew(user.userId, saved, saved.jobs)
    return jobId
  }

  /** Work needs somebody who reviews it: what a leaver has noted is the next one's from then on. */
  private inCharge(note: Stored<Todo>, { userId }: SessionUser) {
    const sender = this.services.people.selfOrSuccessorId(note.createId) ?? userId
    if (sender === note.createId) return note
    if (sender !== userId) this.news.tellSuccessor(sender, note)
    return this.records.handOver(note.id, sender)!
  }

  /** The same form with another text, since the answer got lost: the note may be a work order already. */
  resubmitNote(user: SessionUser, jobId: string, changes: Partial<Content>) {
    const task = this.concerning(user, jobId)
    if (task.type === 2) return this.editNote(user, jobId, changes)
    if (task.jobs.some(({ status }) => status > 1)) throw savedAlready()
    this.tellOfEnd(user.userId, this.save(task, changes), task.jobs, task)
    return jobId
  }

  /** The jobs that their sender has chosen, by their tasks: each of these is saved once. */
  private chosen(user: SessionUser, jobIds: string[], isAgain = false) {
    return [...groupBy(jobIds, todoIdOf)].map(([taskId, ids]) => {
      const task = this.sentBy(user, taskId)
      const jobs = ids.map(id => jobOf(task, id))
      if (!isAgain && jobs.some(({ status }) => status === 6)) throw new Refused('工单已复核')
      return { task, jobs }
    })
  }

  cancel(user: SessionUser, jobIds: string[]) {
    for (const { task, jobs } of this.chosen(user, jobIds)) {
      this.saveJobs(task, jobs, { status: 4 })
      this.news.tellReceivers('task job cancelled', jobs.filter(isOpen), user.userId)
    }
  }

  /** `isAgain`: the user has changed the review before they heard that it is saved. */
  review(user: SessionUser, jobIds: string[], review: Review, isAgain = false) {
    const isDone = ({ status }: Job) => status === 3 || (isAgain && status === 6)
    for (const { task, jobs } of this.chosen(user, jobIds, isAgain)) {
      if (!jobs.every(isDone)) throw new Refused('负责人尚未完成，无法复核')
      this.saveJobs(task, jobs, { ...review, status: 6 })
    }
    return jobIds
  }

  /** The last of its jobs takes the task along; the task's own id stands for all of them. */
  remove(user: SessionUser, jobIds: string[]) {
    const removed = new Set(jobIds)
    for (const taskId of new Set(jobIds.map(todoIdOf))) {
      const task = this.sentBy(user, taskId)
      const jobs = removed.has(taskId) ? [] : task.jobs.filter(({ id }) => !removed.has(id))
      if (task.jobs.some(job => job.schedule > 0 && !jobs.includes(job)))
        throw new Refused('相关负责人已有进度，无法删除！')
      this.news.tellOfRemoval(
        task,
        task.jobs.filter(job => isOpen(job) && (removed.has(taskId) || removed.has(job.id))),
      )
      if (jobs.length) this.save(task, { jobs })
      else this.drop(taskId)
    }
  }

  private drop(taskId: string) {
    this.records.remove(taskId)
    this.services.jobQueue.schedule('task overdue', taskId)
  }

  // ---- Reminders

  private planEnd(task: Stored<Todo>) {
    const isOpen = task.type === 1 && task.jobs.some(({ status }) => status <= 2)
    const end = isOpen ? timeToDate(task.demandEndTime)?.getTime() : undefined
    this.services.jobQueue.schedule('task overdue', task.id, end)
  }

  private runOut(id: string) {
    const task = this.records.get(id)
    const late = task?.jobs.filter(({ status }) => status <= 2)
    if (!task || !late?.length) return
    this.records.change(task, { jobs: task.jobs.map(job => ({ ...job, status: settled(job.status, true) })) })
    this.news.tellReceivers('task job overdue', late, task.createId)
    const names = late
      .slice(0, 3)
      .map(({ reciever }) => this.services.people.nameOf(reciever))
      .join('、')
    this.news.tellSender(task, late[0], {
      newsType: 1,
      hint: '工单已逾期',
      info: `负责人：${names}${late.length > 3 ? `等${late.length}人` : ''}`,
    })
  }

  remind(user: SessionUser, jobId: string, desc: string) {
    const task = this.concerning(user, jobId)
    const job = jobOf(task, jobId)
    if (job.reciever === user.userId) throw new Refused('不能提醒自己')
    if (job.status === 4) throw new Refused('工单已取消')
    if (job.status === 6) throw new Refused('工单已复核')
    if (this.services.people.accounts.get(job.reciever)?.gone) throw new Refused('负责人已离职')
    this.news.tell(job.reciever, task, job, { type: 2, hint: '请尽快处理工单', desc })
    return jobId
  }
}
