import { groupBy } from './people'
import type { Filter, Records, Stored } from './storage/records'
import { shortenTitles } from './texts'
import { defineDomain, type Services } from './services'

interface InheritedKind {
  /** Label in the message to the successor. */
  name: string
  openRecordIdsOf: (leaverId: string) => string[]
}

/** How records of a kind are passed on when somebody leaves the company. */
export interface Inheritance<T> {
  /**
   * Filter for the records to pass on, or a function that returns it for a leaver. By default, all records that the
   * leaver owns are passed on. Set `ownerId` in the filter to find records of other owners.
   */
  openRecords?: Filter<T> | ((leaverId: string) => Filter<T>)
  /** Returns the person who is responsible for a record. Default: its owner. */
  responsibleId?: (record: Stored<T>) => string
  /** Passes a record on. By default, the successor becomes its owner. Set this if the author has to stay the owner. */
  passOn?: (record: Stored<T>, successorId: string) => unknown
}

interface Task {
  title: string
  /** The person who gave the task to the leaver, and can reassign it. */
  assignerId?: string
}

/** Passes open records on to the successor of a leaver, and asks others to reassign the leaver's tasks. */
class Leavers {
  readonly kinds: InheritedKind[] = []
  readonly taskKinds: { request: string; tasksOf: (leaverId: string) => Task[] }[] = []

  constructor(private readonly services: Services) {
    const { people, jobQueue } = services
    people.onLeave(leaverId => jobQueue.schedule('leaver', leaverId, services.now()))
    jobQueue.on('leaver', leaverId => this.handOver(leaverId))
    people.onLeave(leaverId => jobQueue.schedule('principal left', leaverId, services.now()))
    jobQueue.on('principal left', leaverId => this.requestReassignment(leaverId))
  }

  addTasks(request: string, tasksOf: (leaverId: string) => Task[]) {
    this.taskKinds.push({ request, tasksOf })
  }

  /** Sends everybody who has given tasks to the leaver one message for each kind of task. */
  private requestReassignment(leaverId: string) {
    const { people, chat } = this.services
    for (const { request, tasksOf } of this.taskKinds)
      for (const [assignerId, tasks] of groupBy(tasksOf(leaverId), ({ assignerId }) => assignerId)) {
        // Leavers may have given tasks to themselves.
        if (!assignerId || assignerId === leaverId) continue
        const titles = shortenTitles(tasks.map(({ title }) => title))
        chat.write(assignerId, `${people.nameOf(leaverId)}，${request}：${titles}`)
      }
  }

  add<T extends object>(
    name: string,
    records: Records<T>,
    {
      openRecords,
      responsibleId = ({ createId }) => createId,
      passOn = ({ id }, successorId) => records.handOver(id, successorId),
    }: Inheritance<T> = {},
  ) {
    const { people, jobQueue } = this.services
    const openFilterFor = typeof openRecords === 'function' ? openRecords : () => openRecords
    this.kinds.push({
      name,
      openRecordIdsOf: leaverId => records.ids({ ownerId: leaverId, ...openFilterFor(leaverId) }),
    })
    jobQueue.on(this.jobKindOf(name), subject => {
      const [id, leaverId] = subject.split(' ')
      const record = records.get(id)
      // Somebody else may have taken over in the meantime.
      const successorId = record && responsibleId(record) === leaverId && people.successorIdOf(leaverId)
      if (successorId) passOn(record, successorId)
    })
  }

  private readonly jobKindOf = (name: string) => `${name} of leaver`

  /** Passes on all open records. The successor gets one message. */
  private handOver(leaverId: string) {
    const { people, jobQueue, chat } = this.services
    const successorId = people.successorIdOf(leaverId)
    if (!successorId) return
    const summaries = this.kinds.flatMap(({ name, openRecordIdsOf }) => {
      const ids = openRecordIdsOf(leaverId)
      jobQueue.enqueueAll(
        this.jobKindOf(name),
        ids.map(id => `${id} ${leaverId}`),
      )
      return ids.length ? `${name}${ids.length}个` : []
    })
    if (!summaries.length) return
    const name = people.accounts.get(leaverId)!.nickName
    chat.write(successorId, `${name}已离职，其工作由您继续处理：${summaries.join('、')}`)
  }
}

export const leaversOf = defineDomain(services => new Leavers(services))

/**
 * Passes records of people who leave the company on to their successor.
 *
 *     inherit(services, '会议', this.records, { openRecords: { where: { status: [0, 1] } } })
 */
export const inherit = <T extends object>(
  services: Services,
  name: string,
  records: Records<T>,
  inheritance?: Inheritance<T>,
) => leaversOf(services).add(name, records, inheritance)

/**
 * Asks people to reassign what they have given to somebody who leaves. `tasksOf` returns the leaver's unfinished tasks.
 *
 *     askToReassign(services, '请转派其负责的工单', leaverId => this.openFor(leaverId))
 */
export const askToReassign = (services: Services, request: string, tasksOf: (leaverId: string) => Task[]) =>
  leaversOf(services).addTasks(request, tasksOf)

/** Returns a migration that passes on the work of former employees if an older server hasn't. */
const rerun =
  (...kinds: string[]) =>
  ({ people, jobQueue, now }: Services) => {
    for (const leaverId of people.accounts.ids({ where: { gone: true } }))
      for (const kind of kinds) jobQueue.schedule(kind, leaverId, now())
  }

export const migrations = {
  'work of earlier leavers': rerun('leaver', 'principal left'),
  'guests of earlier leavers': rerun('leaver'),
  'notes of earlier leavers': rerun('leaver'),
}
