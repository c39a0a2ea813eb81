import type { AgencyJobItem, AgencyJobReceiver, TodoDetails } from '../../src/api/records/todos'
import type { SessionUser } from '../../src/api/records/session'
import { timeToDate } from '../../src/app/formatting/dates'
import { keyItemsOf } from '../keyItems'
import type { Stored } from '../storage/records'
import type { Services } from '../services'
import { contentOf, type Content, type Job, type Todo } from './todo'

/** So many receivers of a task stand in a list. */
const jobsInList = 50

/** The first ones and the viewer's own. Flash notes have no page with the others. */
const jobsFor = ({ type, jobs }: Todo, ...viewers: string[]) =>
  jobs.filter(({ reciever }, index) => type === 2 || index < jobsInList || viewers.includes(reciever))

const blank = { score: 0, qualityScore: 0, speedScore: 0, accomplishExplain: '' }

/** Tasks as phones show them. */
export class TodoRows {
  private readonly keyItems

  constructor(private readonly services: Services) {
    this.keyItems = keyItemsOf(services)
  }

  /** A task in a list. */
  show(task: Stored<Todo>, user: SessionUser): AgencyJobItem {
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

  showJobs(user: SessionUser, jobs: Job[]): AgencyJobReceiver[] {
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

  /** The jobs that the user keeps as key items. */
  private markedBy({ userId }: SessionUser, jobIds: string[]) {
    // By the jobs: some people keep 20,000 items.
    const items = this.keyItems.list({ where: { businessId: jobIds } })
    const own = items.filter(({ createId, status }) => createId === userId && status !== 3)
    return new Set(own.map(({ businessId }) => businessId))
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
  details(task: Stored<Todo>, { id, ...own }: Job, user: SessionUser): Omit<TodoDetails, 'commentInfo'> {
    const shown = jobsFor(task, own.reciever, user.userId).map(({ reciever }) => reciever)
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
    }
  }
}
