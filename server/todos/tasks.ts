import type {
  AgencyJobItem,
  AgencyJobReceiver,
  TodoCounts,
  TodoDetails,
  TodoStatus,
} from '../../src/api/records/todos'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate, timeToDate } from '../../src/app/dates'
import { partsOfCode } from '../../src/app/organization'
import { breathe } from '../../src/app/timing'
import { Refused } from '../answers'
import { commentsOf } from '../comments'
import { keyItemRecords } from '../keyItems'
import { newId, Records, type Filter, type Involvement, type PageQuery, type Stored } from '../records'
import type { Services } from '../services'
import { reported, settled, takenUp } from './status'

export interface Review {
  score: number
  qualityScore: number
  speedScore: number
  accomplishExplain: string
}

/** What one receiver has to do with a task. There can be thousands: what nobody has said yet takes no room. */
export interface Job extends Partial<Review> {
  id: string
  reciever: string
  status: TodoStatus
  schedule: number
  voucher?: string
}

interface Content {
  /** 1 work order, 2 flash note. */
  type: 1 | 2
  /** 2: it has files that can be edited online. */
  contentType: 1 | 2
  content: string
  description: string
  tag: string
  document: string
  /** Flash notes have no times. */
  demandStartTime: string
  demandEndTime: string
}

/** What its owner, the sender, has handed to one or more receivers. */
export interface Task extends Content {
  /** With this proof begin the jobs that have none of their own. */
  voucher?: string
  jobs: Job[]
  /** How many it has ever had: no other gets the id of one that was deleted. */
  jobCount: number
  /** Who had not got a job yet when an earlier version ended: it gave them to thousands one after the other. */
  waiting?: { reciever: string }[]
}

export type NewTask = Content & { sender: string; recievers: string[]; voucher: string }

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

/** What a reminder says beside the task and its people. */
interface News {
  hint: string
  /** 1 names the receiver, 2 the sender. */
  type?: 1 | 2
  /** The reminder comes by itself. */
  newsType?: 1
  desc?: string
  info?: string
}

type Needs = Omit<Services, 'chat'> & { chat: Pick<Services['chat'], 'notify' | 'groups'> }

/** So many receivers of a task stand in a list. */
const jobsInList = 50

/** The first ones and the viewer's own. Flash notes have no page with the others. */
const jobsFor = ({ type, jobs }: Task, ...viewers: string[]) =>
  jobs.filter(({ reciever }, index) => type === 2 || index < jobsInList || viewers.includes(reciever))

/** The id of a job begins with that of its task. */
const taskIdOf = (id: string) => id.split('-')[0]

const newJobs = (taskId: string, count: number, recievers: string[], voucher?: string) =>
  recievers.map((reciever, index): Job => ({
    id: `${taskId}-${count + index + 1}`,
    reciever,
    status: 1,
    schedule: 0,
    voucher,
  }))

/** What a reminder says of a long text. Thousands may get it, and a tap on it opens the whole. */
function brief(text: string) {
  const [beginning] = /^.{0,200}/su.exec(text)!
  return beginning === text ? text : `${beginning}…`
}

const missing = () => new Refused('该工单不存在或您无权查看')

function jobOf({ jobs }: Task, jobId: string) {
  const job = jobs.find(({ id }) => id === jobId)
  if (!job) throw missing()
  return job
}

const peopleOf = ({ createId, jobs }: Stored<Task>) => [createId, ...jobs.map(({ reciever }) => reciever)]

/** What it says to all. */
const contentOf = (task: Task): Content => ({
  type: task.type,
  contentType: task.contentType,
  content: task.content,
  description: task.description,
  tag: task.tag,
  document: task.document,
  demandStartTime: task.demandStartTime,
  demandEndTime: task.demandEndTime,
})

const blank = { voucher: '', score: 0, qualityScore: 0, speedScore: 0, accomplishExplain: '' }

/** In a list everyone finds a task by the status of their own job, its sender by that of any. */
function involved({ createId, jobs }: Stored<Task>): Involvement[] {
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
export class Tasks {
  readonly records
  private readonly keyItems
  private readonly comments

  constructor(private readonly services: Needs) {
    const { db, agenda } = services
    this.records = new Records<Task>(db, 'task', {
      fields: ['type', 'contentType', 'content'],
      people: involved,
      texts: task => [task.content, task.description, ...this.namesOf(peopleOf(task))],
    })
    this.keyItems = keyItemRecords(services)
    this.comments = commentsOf(services as Services)
    agenda.on('task job', jobId =>
      this.tellReceiver(jobId, ({ description }) => ({ type: 2, hint: '您有新的工单', desc: description })),
    )
    agenda.on('task job overdue', jobId =>
      this.tellReceiver(jobId, () => ({ newsType: 1, hint: '工单已逾期' })),
    )
    agenda.on('task overdue', id => this.runOut(id))
    agenda.on('task joining', id => {
      const task = this.records.get(id)
      if (task?.waiting)
        this.takeIn(
          task,
          task.waiting.map(({ reciever }) => reciever),
        )
    })
  }

  private get time() {
    return formatDate(this.services.now())
  }

  private nameOf = (userId: string) => this.services.people.accounts.get(userId)?.nickName ?? ''

  /** Of thousands of people the first 20: the texts of a task have no place for more. */
  private namesOf = (userIds: string[]) => userIds.slice(0, 20).map(this.nameOf)

  // ---- Finding

  /** The task that a job belongs to, or that is called so itself. */
  find = (id: string) => this.records.get(taskIdOf(id))

  isSender = ({ createId }: Stored<Task>, { userId }: Pick<SessionUser, 'userId'>) => createId === userId

  isConcerned = (task: Stored<Task>, user: Pick<SessionUser, 'userId'>) =>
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
      return people.accounts.ids({ company: companyId }).filter(id => !excluded.has(id))
    }
    if (search.showType !== 4) return
    const codes = search.imGroup
      ? chat.groups.members(userCode, search.imGroup, 0, Infinity).map(({ userID }) => userID)
      : [search.chatWithCode ?? []].flat()
    const inChat = codes.map(code => partsOfCode(code).userId).filter(id => id !== userId)
    return [...(search.chatWithId ?? []), ...inChat]
  }

  private filter(user: SessionUser, search: Search, status = search.status): Filter<Task> {
    const { type, contentType, content } = search
    const person = user.userId
    const others = this.others(user, search)
    const mine = {
      1: { role: status && `any ${status}` },
      2: { role: status ? `sender ${status}` : 'sender' },
      3: { role: 'receiver', state: status },
    }[search.showType === 2 || search.showType === 3 ? search.showType : 1]
    return {
      people: [{ person, ...mine }, ...(others ? [{ person, role: others.map(id => `with ${id}`) }] : [])],
      where: { type, contentType, content: content ? { contains: content } : undefined },
    }
  }

  /** The newest first, as JSON: ten tasks of thousands of people take a second. */
  async page(user: SessionUser, search: Search & PageQuery) {
    const { list, total } = await this.records.pageInTurns(search, this.filter(user, search))
    const pieces = [Buffer.from('{"data":{"list":[')]
    for (const task of list) {
      await breathe()
      pieces.push(Buffer.from(`${pieces.length > 1 ? ',' : ''}${JSON.stringify(this.show(task, user))}`))
    }
    return [...pieces, Buffer.from(`],"total":${total}}}`)]
  }

  /** Counts go by the same conditions as the list, whatever status it shows. */
  async counts(user: SessionUser, search: Search): Promise<TodoCounts> {
    const count = async (status: TodoStatus) => {
      // Other requests get their turn in between.
      await breathe()
      return this.records.count(this.filter(user, search, status))
    }
    return {
      noStarted: await count(1),
      inProgress: await count(2),
      completed: await count(3),
      overdue: await count(5),
    }
  }

  /** The jobs that the user keeps as key items. */
  private markedBy({ userId }: SessionUser, jobIds: string[]) {
    const items = this.keyItems.list({ owner: userId, where: { businessId: jobIds, status: [1, 2] } })
    return new Set(items.map(({ businessId }) => businessId))
  }

  private show(task: Stored<Task>, user: SessionUser): AgencyJobItem {
    const { id, type, createId, jobs } = task
    const sender = this.services.people.user(createId)
    const shown = jobsFor(task, user.userId)
    return {
      id,
      ...contentOf(task),
      document: task.document || null,
      timeSchedule: this.elapsed(task),
      sender: createId,
      senderName: sender?.nickName ?? '',
      senderAvatar: sender?.avatar ?? '',
      reciever: type === 2 ? jobs.map(({ reciever }) => reciever).join() : undefined,
      recieverCount: jobs.length,
      statuses: [...new Set(jobs.map(({ status }) => status))],
      // The task's own id stands for thousands.
      jobIds: shown.length < jobs.length ? [id] : jobs.map(({ id }) => id),
      agencyJobMergeVos: this.showJobs(user, shown),
    }
  }

  private showJobs(user: SessionUser, jobs: Job[]): AgencyJobReceiver[] {
    const people = this.services.people.usersById(jobs.map(({ reciever }) => reciever))
    const marked = this.markedBy(
      user,
      jobs.map(({ id }) => id),
    )
    return jobs.map(({ id, reciever, status, schedule }) => ({
      jobId: id,
      reciever,
      recieverName: people.get(reciever)?.nickName ?? '',
      recieverAvatar: people.get(reciever)?.avatar ?? '',
      status,
      schedule,
      isEmphasis: marked.has(id) ? 1 : 0,
    }))
  }

  /** How much of the time has passed, in percent. */
  private elapsed({ demandStartTime, demandEndTime }: Content) {
    const [start, end] = [demandStartTime, demandEndTime].map(time => timeToDate(time)?.getTime())
    if (!start || !end) return null
    const part =
      end > start ? (this.services.now() - start) / (end - start) : Number(this.services.now() >= end)
    return Math.round(100 * Math.min(Math.max(part, 0), 1))
  }

  /** One job, with the task that it belongs to. */
  details(user: SessionUser, jobId: string): TodoDetails {
    const task = this.concerning(user, jobId)
    const job = jobOf(task, jobId)
    const { id, ...own } = job
    const shown = jobsFor(task, job.reciever, user.userId).map(({ reciever }) => reciever)
    const people = this.services.people.usersById([task.createId, ...shown])
    const sender = people.get(task.createId)
    return {
      ...contentOf(task),
      ...blank,
      voucher: task.voucher ?? '',
      ...own,
      jobId: id,
      sender: task.createId,
      senderName: sender?.nickName ?? '',
      senderIcon: sender?.avatar ?? '',
      userList: shown.map(userId => ({
        userId,
        nickName: people.get(userId)?.nickName ?? '',
        avatar: people.get(userId)?.avatar ?? '',
      })),
      recieverCount: task.jobs.length,
      commentInfo: this.comments.on(id),
    }
  }

  /** All of them, where lists and details have the first. */
  receiversOf = (user: SessionUser, jobId: string) => this.showJobs(user, this.concerning(user, jobId).jobs)

  // ---- Changing

  /** Work may go to visitors too, but not to people who have left. */
  private checkReceivers(company: string, userIds: string[]) {
    const { accounts } = this.services.people
    const here = accounts.count({ company, where: { id: userIds, gone: false } })
    if (here < userIds.length) throw new Refused('负责人中有人已离职，请重新选择')
  }

  /** Gives the id of the first job. */
  add({ companyId, userId }: SessionUser, task: NewTask) {
    this.checkReceivers(companyId, task.recievers)
    const kept = this.keep(companyId, task)
    this.tellOfNew(userId, kept, kept.jobs)
    return kept.jobs[0].id
  }

  keep(company: string, { sender, recievers, voucher, ...content }: NewTask) {
    const id = newId()
    const jobs = newJobs(id, 0, recievers)
    const task = { ...content, voucher: voucher || undefined, jobs, jobCount: jobs.length }
    const kept = this.records.insert(task, { company, owner: sender, at: this.services.now() }, id)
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

  private takeIn(task: Stored<Task>, recievers: string[]) {
    // The proof of the first ones is not theirs.
    const jobs = newJobs(task.id, task.jobCount, recievers, '')
    const jobCount = task.jobCount + jobs.length
    const saved = this.save(task, { jobs: [...task.jobs, ...jobs], jobCount, waiting: undefined })
    this.tellOfNew(task.createId, saved, jobs)
  }

  private tellOfNew(doer: string, { type }: Task, jobs: Job[]) {
    // A flash note asks for nothing yet.
    if (type === 2) return
    const told = jobs.filter(({ reciever }) => reciever !== doer)
    this.services.agenda.forEach(
      'task job',
      told.map(({ id }) => id),
    )
  }

  private save(task: Stored<Task>, changes: Partial<Task>) {
    const saved = this.records.change(task, changes)!
    this.planEnd(saved)
    return saved
  }

  private saveJob(task: Stored<Task>, job: Job, changes: Partial<Job>) {
    this.save(task, { jobs: task.jobs.map(each => (each.id === job.id ? { ...each, ...changes } : each)) })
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
      if (revives && status !== oldStatus) this.saveJob(task, job, { status: settled(status, isOver) })
      return
    }
    const next = reported(
      { ...job, status: revives && job.status === 4 ? status : job.status },
      report,
      isOver,
    )
    this.saveJob(task, job, { status: next, schedule, voucher })
    if (next === 3 && job.status !== 3 && !isSender)
      this.tellSender(task, job, { type: 1, hint: '工单待复核' })
  }

  private isOver = ({ demandEndTime }: Content) => !!demandEndTime && demandEndTime <= this.time

  /** The sender changes the task. A later end takes back that its jobs were overdue. */
  edit(user: SessionUser, jobId: string, changes: Partial<Content>) {
    const task = this.sentBy(user, jobId)
    const isOver = this.isOver({ ...task, ...changes })
    const jobs = task.jobs.map(job => (job.status === 5 && !isOver ? { ...job, status: takenUp(job) } : job))
    this.save(task, { ...changes, jobs })
  }

  /** The receivers of a flash note may change it too, and make it a work order. */
  editNote(user: SessionUser, jobId: string, changes: Partial<Content>) {
    const task = this.concerning(user, jobId)
    if (task.type !== 2) throw new Refused('该闪记已转为工单')
    const saved = this.save(task, changes)
    this.tellOfNew(user.userId, saved, saved.jobs)
  }

  cancel(user: SessionUser, jobIds: string[]) {
    for (const jobId of jobIds) {
      const task = this.sentBy(user, jobId)
      const job = jobOf(task, jobId)
      if (job.status === 6) throw new Refused('工单已复核')
      this.saveJob(task, job, { status: 4 })
    }
  }

  review(user: SessionUser, jobIds: string[], review: Review) {
    for (const jobId of jobIds) {
      const task = this.sentBy(user, jobId)
      const job = jobOf(task, jobId)
      if (job.status === 6) throw new Refused('工单已复核')
      if (job.status !== 3) throw new Refused('负责人尚未完成，无法复核')
      this.saveJob(task, job, { ...review, status: 6 })
    }
  }

  /** The last of its jobs takes the task along; the task's own id stands for all of them. */
  remove(user: SessionUser, jobIds: string[]) {
    const removed = new Set(jobIds)
    for (const taskId of new Set(jobIds.map(taskIdOf))) {
      const task = this.sentBy(user, taskId)
      const jobs = removed.has(taskId) ? [] : task.jobs.filter(({ id }) => !removed.has(id))
      if (task.jobs.some(job => job.schedule > 0 && !jobs.includes(job)))
        throw new Refused('相关负责人已有进度，无法删除！')
      if (jobs.length) this.save(task, { jobs })
      else {
        this.records.remove(taskId)
        this.services.agenda.set('task overdue', taskId)
      }
    }
  }

  // ---- Reminders

  private planEnd(task: Stored<Task>) {
    const isOpen = task.type === 1 && task.jobs.some(({ status }) => status <= 2)
    const end = isOpen ? timeToDate(task.demandEndTime)?.getTime() : undefined
    this.services.agenda.set('task overdue', task.id, end)
  }

  private runOut(id: string) {
    const task = this.records.get(id)
    const late = task?.jobs.filter(({ status }) => status <= 2)
    if (!task || !late?.length) return
    this.records.change(task, { jobs: task.jobs.map(job => ({ ...job, status: settled(job.status, true) })) })
    const told = late.filter(({ reciever }) => reciever !== task.createId)
    this.services.agenda.forEach(
      'task job overdue',
      told.map(({ id }) => id),
    )
    const names = this.namesOf(late.slice(0, 3).map(({ reciever }) => reciever)).join('、')
    this.tellSender(task, late[0], {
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
    this.tell(job.reciever, task, job, { type: 2, hint: '请尽快处理工单', desc })
  }

  /** The task whose receivers are being told: read for each of thousands, it would take a minute. */
  private told?: { changes: number; task?: Stored<Task> }

  private tellReceiver(jobId: string, news: (task: Task) => News) {
    const { changes } = this.records
    if (this.told?.changes !== changes || this.told.task?.id !== taskIdOf(jobId))
      this.told = { changes, task: this.find(jobId) }
    const { task } = this.told
    const job = task?.jobs.find(({ id }) => id === jobId)
    if (task && job) this.tell(job.reciever, task, job, news(task))
  }

  private tellSender = (task: Stored<Task>, job: Job, news: News) => this.tell(task.createId, task, job, news)

  private tell(to: string, task: Stored<Task>, job: Job, news: News) {
    const { people, chat } = this.services
    const userCode = people.user(to)?.userCode
    if (!userCode || !people.isHere(userCode)) return
    const content = brief(task.content)
    const data = {
      id: job.id,
      sender: this.nameOf(task.createId),
      receiver: this.nameOf(job.reciever),
      time: task.demandEndTime.slice(0, 16),
      ...news,
      // A reminder that comes by itself has the content in its first line, the others have it in their last.
      ...(news.newsType ? { content } : { info: `内容：${content}`, desc: brief(news.desc || '--') }),
    }
    chat.notify({
      to: userCode,
      description: 'agencyJob_remind',
      data: JSON.stringify(data),
      text: `${news.hint}：${content}`,
    })
  }
}
