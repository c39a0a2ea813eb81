import { openPage } from '@/app/pageStack'
import { danger, noticeCard } from '@/features/chat/cards/notice'
import type { ChatExtension } from '@/features/chat/extensions'

interface Task {
  id: string
  hint?: string
  /** Tells of what is to be done; without it, of who has to do it. */
  newsType?: number | string
  type?: number | string
  receiver?: string
  sender?: string
  time?: string
  desc?: string
  content?: string
  info?: string
}

const taskCard = noticeCard<Task>(
  ({ id, hint, newsType, type, receiver, sender, time, desc, content, info }) => ({
    headline: danger(['提示：', hint]),
    lines: newsType
      ? [['内容：', content], ['要求时间：', time], info]
      : [
          Number(type) === 1 ? ['负责人：', receiver] : ['发起人：', sender],
          ['要求时间：', time],
          ['备注：', desc],
          info,
        ],
    footer: newsType && '系统自动提醒',
    tap: () => openPage('/subPackages/Work-order/details', { id }),
  }),
)

/** Reminders about to-dos, and about targets, which look the same. */
export const chat: ChatExtension = {
  cards: { agencyJob_remind: taskCard, target_remind: taskCard },
}
