import { forSamples, type Services } from '../services'
import { openPastTodos } from '../todos/seed'
import { PeriodicTasks } from './periodicTasks'
import { taskForm } from './requests'
import { nextReminderAt } from './schedule'

const day = 24 * 3600_000

interface Sample {
  content: string
  linkUrl: string
  to: string[]
  /** Day of the month. */
  date: number
}

/** Creates monthly tasks, with the latest reminder of each in the chat. */
export function seedPeriodicTasks(services: Services, companyId: string) {
  const { people, chat, now } = services
  if (!people.hasSamplePeople(companyId)) return
  // One of the reminders links to this to-do.
  const todo = openPastTodos(services).tasks.records.find({
    companyId,
    where: { content: '准备周五的版本演示' },
  })
  const samples: Sample[] = [
    {
      content: '整理上月的工单和闪记，已完成的请复核',
      linkUrl: '/subPackages/Work-order/index',
      to: ['linxm', 'zhoumy', 'huangyt', 'mawj'],
      date: 1,
    },
    {
      content: '把下月的工作交代给负责的同事',
      linkUrl: '/subPackages/upcoming/choose-person',
      to: ['linxm', 'huangyt', 'mawj'],
      date: 25,
    },
    {
      content: '核对周期事务，停用不再需要的提醒',
      linkUrl: '/subPackages/periodic-transactions/index',
      to: ['linxm', 'zhoumy', 'mawj'],
      date: 20,
    },
    {
      content: '看看版本演示准备得怎么样了',
      linkUrl: `/subPackages/upcoming/detail?id=${todo?.jobs[0].id}`,
      to: ['linxm', 'chenyn'],
      date: new Date(now() - 2 * day).getDate(),
    },
  ]

  const forms = samples.map(({ date, to, ...sample }) => {
    const form = taskForm.parse({
      ...sample,
      timeType: 3,
      timeObj: { list: [date], time: '09:00', month: '' },
      remindMethod: '1',
      remindedType: 3,
      remindedUsers: to.map(userName => ({ userId: people.byUserName(userName).userId })),
      executeMethod: 1,
      isSchedule: '',
      status: 0,
    })
    return { form, last: lastReminderAt(form, now()) }
  })
  // Messages have to be added to a chat in the order of time.
  for (const { form, last } of forms.sort((one, other) => one.last - other.last)) {
    const tasks = new PeriodicTasks(forSamples(services, () => last))
    const task = tasks.records.get(tasks.save(people.byUserName('linxm'), form))!
    // Marks the reminder as read, unless the chat had other unread messages.
    for (const { thread } of chat.addPastNotice(tasks.noticeOf(task), last))
      for (const { user, conversation, unread } of chat.threads.members(thread))
        if (unread === 1) chat.threads.markRead(user, conversation)
  }
  chat.threads.sortByTime()
}

/** Returns the time of the last monthly reminder before now. */
function lastReminderAt(schedule: Parameters<typeof nextReminderAt>[0], now: number) {
  let last = nextReminderAt(schedule, now - 32 * day)!
  for (let next = last; next <= now; next = nextReminderAt(schedule, next)!) last = next
  return last
}
