import { getImportList } from '@/api/keyItems'
import { loadChatWorkOrderCount } from '@/features/work-orders/in-chat/chatWorkOrders'
import type { ChatKind, ChatContext, TabKey } from '../chatContext'

export interface ChatTab {
  key: TabKey
  name: string
  /** Among the conversation pictures of the image table. */
  img: 'top_msg' | 'Chat_To_Do_2x' | 'Chat_Focus_2x'
  /** Drawn smaller, in a frame. */
  isCustom?: boolean
  /** Pinned messages belong to groups, key items to all other conversations. */
  for?: ChatKind
  /** The number after the name; nothing leaves the former one. */
  count: (chat: ChatContext) => Promise<number | undefined> | number
}

/** All of the user's, not only those made in a chat. */
export const keyItemsInProgressQuery = { content: '', label: '', source: '', status: 1 }

/** What can be opened beside a chat. */
export const chatTabs: ChatTab[] = [
  {
    key: 'topMsg',
    name: '置顶消息',
    img: 'top_msg',
    isCustom: true,
    for: 'group',
    count: ({ pins }) => pins.length,
  },
  { key: 'newWorkOrder', name: '工单2.0', img: 'Chat_To_Do_2x', count: loadChatWorkOrderCount },
  {
    key: 'emphasis',
    name: '重点',
    img: 'Chat_Focus_2x',
    for: 'person',
    count: async () =>
      (await getImportList({ ...keyItemsInProgressQuery, pageNum: 1, pageSize: 15 }))?.data.total,
  },
]

let questions = 0
/** The question that each number answers, by chat and tab: an older answer may come later. */
const answered = new Map<string, number>()

/** Renews the number on a tab of the chat. */
export async function updateTabCount(chat: ChatContext, key: TabKey) {
  const question = ++questions
  const place = `${chat.id} ${key}`
  const total = await chatTabs.find(tab => tab.key === key)?.count(chat)
  if (total === undefined || question < (answered.get(place) ?? 0)) return
  answered.set(place, question)
  chat.counts[key] = total
}
