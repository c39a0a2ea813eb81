import type { AgencyJobItem, AgencyJobReceiver, TodoDetails } from '../../src/api/records/todos'
import type { SessionUser } from '../../src/api/records/session'
import { timeToDate } from '../../src/app/formatting/dates'
import { keyItemsOf } from '../keyItems'
import type { Stored } from '../storage/records'
import type { Services } from '../services'
import { contentOf, type Content, type Job, type Todo } from './todo'

const maxJobsInList = 50

/**
 * Returns the jobs of the first receivers and of the viewers. Flash notes (quick notes) have no page with the rest,
 * so all are returned.
 */
const jobsFor = ({ type, jobs }: Todo, ...viewers: string[]) =>
  jobs.filter(({ reciever }, index) => type === 2 || index < maxJobsInList || viewers.includes(reciever))

const noReview = { score: 0, qualityScore: 0, speedScore: 0, accomplishExplain: '' }

/** Converts to-dos for phones. */
export class TodoRows {
  private readonly keyItems

  constructor(private readonly services: Services) {
    this.keyItems = keyItemsOf(services)
  }

  show(todo: Stored<Todo>, user: SessionUser): AgencyJobItem {
    const { id, type, createId, jobs } = todo
    const sender = this.services.people.user(createId)
    const shown = jobsFor(todo, user.userId)
    return {
      id,
      ...contentOf(todo),
      document: todo.document || null,
      timeSchedule: this.elapsedPercent(todo),
      sender: createId,
      senderName: sender?.nickName ?? '',
      senderAvatar: sender?.avatar ?? '',
      reciever: type === 2 ? jobs.map(({ reciever }) => reciever).join() : undefined,
      recieverCount: jobs.length,
      statuses: [...new Set(jobs.map(({ status }) => status))],
      // The id of the to-do replaces those of thousands of jobs.
      jobIds: shown.length < jobs.length ? [id] : jobs.map(({ id }) => id),
      agencyJobMergeVos: this.toReceivers(user, shown),
    }
  }

  toReceivers(user: SessionUser, jobs: Job[]): AgencyJobReceiver[] {
    const people = this.services.people.usersById(jobs.map(({ reciever }) => reciever))
    const marked = this.keyItemJobIds(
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

  /** Returns the jobs that the user has marked as key items. */
  private keyItemJobIds({ userId }: SessionUser, jobIds: string[]) {
    // Filtered by jobs, since some people have 20,000 key items.
    const items = this.keyItems.list({ where: { businessId: jobIds } })
    const own = items.filter(({ createId, status }) => createId === userId && status !== 3)
    return new Set(own.map(({ businessId }) => businessId))
  }

  private elapsedPercent({ demandStartTime, demandEndTime }: Content) {
    const [start, end] = [demandStartTime, demandEndTime].map(time => timeToDate(time)?.getTime())
    if (!start || !end) return null
    const part =
      end > start ? (this.services.now() - start) / (end - start) : Number(this.services.now() >= end)
    return Math.round(100 * Math.min(Math.max(part, 0), 1))
  }

  /** Returns a job with its to-do. */
  details(todo: Stored<Todo>, { id, ...own }: Job, user: SessionUser): Omit<TodoDetails, 'commentInfo'> {
    const shown = jobsFor(todo, own.reciever, user.userId).map(({ reciever }) => reciever)
    const people = this.services.people.usersById([todo.createId, ...shown])
    const sender = people.get(todo.createId)
    return {
      ...contentOf(todo),
      ...noReview,
      voucher: todo.voucher ?? '',
      ...own,
      jobId: id,
      sender: todo.createId,
      senderName: sender?.nickName ?? '',
      senderIcon: sender?.avatar ?? '',
      userList: shown.map(userId => ({
        userId,
        nickName: people.get(userId)?.nickName ?? '',
        avatar: people.get(userId)?.avatar ?? '',
      })),
      recieverCount: todo.jobs.length,
    }
  }
}
