import { openPage } from '@/app/navigation/pageStack'
import { danger, noticeCard } from '@/features/chat/cards/noticeCard'
import type { ChatExtension } from '@/features/chat/extensions'

interface TodoNotice {
  id: string
  hint?: string
  /** If set, the card shows the content of the to-do instead of its receiver or sender. */
  newsType?: number | string
  type?: number | string
  receiver?: string
  sender?: string
  time?: string
  desc?: string
  content?: string
  info?: string
}

const todoCard = noticeCard<TodoNotice>(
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

export const chat: ChatExtension = {
  cards: { agencyJob_remind: todoCard, target_remind: todoCard },
}
