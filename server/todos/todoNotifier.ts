import type { Records, Stored } from '../storage/records'
import { shorten } from '../texts'
import type { Services } from '../services'
import { todoIdOf, type Job, type Todo } from './todo'

/** Text of a reminder, shown with the to-do and its people. */
interface Reminder {
  hint: string
  /** 1 shows the receiver, 2 the sender. */
  type?: 1 | 2
  /** Set for automatic reminders. */
  newsType?: 1
  desc?: string
  info?: string
}

/** Reminders for receivers, by kind of job in the queue. */
const receiverReminders = {
  'task job': ({ description }: Todo): Reminder => ({ type: 2, hint: '您有新的工单', desc: description }),
  'task job overdue': (): Reminder => ({ newsType: 1, hint: '工单已逾期' }),
  'task job cancelled': (): Reminder => ({ type: 2, hint: '工单已取消' }),
  'task job with another end': (): Reminder => ({ type: 2, hint: '要求时间已修改' }),
  'task job sent back': (): Reminder => ({ type: 2, hint: '请继续处理工单' }),
}

/** Maximum length of texts in a reminder, which thousands may get. A tap on the reminder opens the whole text. */
const maxReminderText = 200

export class TodoNotifier {
  constructor(
    private readonly services: Pick<Services, 'people' | 'jobQueue'> & {
      chat: Pick<Services['chat'], 'notify' | 'write'>
    },
    private readonly records: Records<Todo>,
  ) {
    for (const [kind, toReminder] of Object.entries(receiverReminders))
      services.jobQueue.on(kind, jobId => this.notifyReceiver(jobId, toReminder))
  }

  /** Notifies the receivers except `doerId`, who has made the change. There may be thousands, so the job queue does it. */
  notifyReceivers(kind: keyof typeof receiverReminders, jobs: Job[], doerId: string) {
    const notifiedJobs = jobs.filter(({ reciever }) => reciever !== doerId)
    this.services.jobQueue.enqueueAll(
      kind,
      notifiedJobs.map(({ id }) => id),
    )
  }

  /** The to-do whose receivers are being notified. Reading it again for each of thousands would take a minute. */
  private cached?: { changes: number; todo?: Stored<Todo> }

  private notifyReceiver(jobId: string, toReminder: (todo: Todo) => Reminder) {
    const { changes } = this.records
    const todoId = todoIdOf(jobId)
    if (this.cached?.changes !== changes || this.cached.todo?.id !== todoId)
      this.cached = { changes, todo: this.records.get(todoId) }
    const { todo } = this.cached
    const job = todo?.jobs.find(({ id }) => id === jobId)
    if (todo && job) this.notify(job.reciever, todo, job, toReminder(todo))
  }

  /** Sends a text without a link, since the receivers can't open the to-do any more. */
  notifyOfRemoval({ type, content, createId }: Stored<Todo>, jobs: Job[]) {
    const doers = jobs.flatMap(({ reciever }) => (reciever === createId ? [] : reciever))
    if (type === 1) this.services.chat.write(doers, `工单“${shorten(content, 50)}”已删除，无需继续处理`)
  }

  /** Tells the successor that a leaver's quick note has become a work order. */
  notifySuccessor(userId: string, { content, createId }: Stored<Todo>) {
    const { people, chat } = this.services
    chat.write(userId, `${people.nameOf(createId)}的闪记“${shorten(content, 50)}”已转为工单，由您继续处理`)
  }

  notifySender = (todo: Stored<Todo>, job: Job, reminder: Reminder) =>
    this.notify(todo.createId, todo, job, reminder)

  notify(to: string, todo: Stored<Todo>, job: Job, reminder: Reminder) {
    const { people, chat } = this.services
    const content = shorten(todo.content, maxReminderText)
    const data = {
      id: job.id,
      sender: people.nameOf(todo.createId),
      receiver: people.nameOf(job.reciever),
      time: todo.demandEndTime.slice(0, 16),
      ...reminder,
      // Automatic reminders show the content in their first line, others in the last.
      ...(reminder.newsType
        ? { content }
        : { info: `内容：${content}`, desc: shorten(reminder.desc || '--', maxReminderText) }),
    }
    chat.notify({ to, description: 'agencyJob_remind', data })
  }
}
