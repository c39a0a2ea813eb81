import type { Records, Stored } from '../storage/records'
import { shorten } from '../texts'
import type { Services } from '../services'
import { todoIdOf, type Job, type Todo } from './todo'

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

/** What receivers hear, by the kind of the job. */
const toReceivers = {
  'task job': ({ description }: Todo): News => ({ type: 2, hint: '您有新的工单', desc: description }),
  'task job overdue': (): News => ({ newsType: 1, hint: '工单已逾期' }),
  'task job cancelled': (): News => ({ type: 2, hint: '工单已取消' }),
  'task job with another end': (): News => ({ type: 2, hint: '要求时间已修改' }),
  'task job sent back': (): News => ({ type: 2, hint: '请继续处理工单' }),
}

/** Characters of a long text in a reminder: thousands may get it, and a tap on it opens the whole. */
const mostInReminder = 200

/** Tells the people of a task what has become of it. */
export class TodoNotifier {
  constructor(
    private readonly services: Pick<Services, 'people' | 'jobQueue'> & {
      chat: Pick<Services['chat'], 'notify' | 'write'>
    },
    private readonly records: Records<Todo>,
  ) {
    for (const [kind, news] of Object.entries(toReceivers))
      services.jobQueue.on(kind, jobId => this.tellReceiver(jobId, news))
  }

  /** Tells the receivers of these jobs, thousands too, but not who has done it. */
  tellReceivers(kind: keyof typeof toReceivers, jobs: Job[], doer: string) {
    const told = jobs.filter(({ reciever }) => reciever !== doer)
    this.services.jobQueue.enqueueAll(
      kind,
      told.map(({ id }) => id),
    )
  }

  /** The task whose receivers are being told: read for each of thousands, it would take a minute. */
  private told?: { changes: number; task?: Stored<Todo> }

  private tellReceiver(jobId: string, news: (task: Todo) => News) {
    const { changes } = this.records
    const taskId = todoIdOf(jobId)
    if (this.told?.changes !== changes || this.told.task?.id !== taskId)
      this.told = { changes, task: this.records.get(taskId) }
    const { task } = this.told
    const job = task?.jobs.find(({ id }) => id === jobId)
    if (task && job) this.tell(job.reciever, task, job, news(task))
  }

  /** Nothing is left that a card could lead to. */
  tellOfRemoval({ type, content, createId }: Stored<Todo>, jobs: Job[]) {
    const doers = jobs.flatMap(({ reciever }) => (reciever === createId ? [] : reciever))
    if (type === 1) this.services.chat.write(doers, `工单“${shorten(content, 50)}”已删除，无需继续处理`)
  }

  /** The note of a leaver has become work. */
  tellSuccessor(userId: string, { content, createId }: Stored<Todo>) {
    const { people, chat } = this.services
    chat.write(userId, `${people.nameOf(createId)}的闪记“${shorten(content, 50)}”已转为工单，由您继续处理`)
  }

  tellSender = (task: Stored<Todo>, job: Job, news: News) => this.tell(task.createId, task, job, news)

  tell(to: string, task: Stored<Todo>, job: Job, news: News) {
    const { people, chat } = this.services
    const content = shorten(task.content, mostInReminder)
    const data = {
      id: job.id,
      sender: people.nameOf(task.createId),
      receiver: people.nameOf(job.reciever),
      time: task.demandEndTime.slice(0, 16),
      ...news,
      // A reminder that comes by itself has the content in its first line, the others have it in their last.
      ...(news.newsType
        ? { content }
        : { info: `内容：${content}`, desc: shorten(news.desc || '--', mostInReminder) }),
    }
    chat.notify({ to, description: 'agencyJob_remind', data })
  }
}
