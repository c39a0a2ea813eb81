import { getImportList } from '@/api/keyItems'
import { loadChatWorkOrderCount } from '@/features/work-orders/in-chat/chatWorkOrders'
import type { ChatKind, ChatContext, TabKey } from '../chatContext'

export interface ChatTab {
  key: TabKey
  name: string
  /** Key of the icon in `imgConf.conversation`. */
  img: 'top_msg' | 'Chat_To_Do_2x' | 'Chat_Focus_2x'
  /** Shows a smaller picture with a frame. */
  isCustom?: boolean
  /** If set, only conversations of this kind show the tab. */
  for?: ChatKind
  /** Number after the name. If undefined, the previous one stays. */
  count: (chat: ChatContext) => Promise<number | undefined> | number
}

/** All of the user's key items in progress, not only those from this chat. */
export const keyItemsInProgressQuery = { content: '', label: '', source: '', status: 1 }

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

let lastRequestId = 0
/** The request that returned the shown number, by chat and tab. Late responses to older requests are ignored. */
const shownRequestIds = new Map<string, number>()

export async function updateTabCount(chat: ChatContext, key: TabKey) {
  const requestId = ++lastRequestId
  const tabId = `${chat.id} ${key}`
  const total = await chatTabs.find(tab => tab.key === key)?.count(chat)
  if (total === undefined || requestId < (shownRequestIds.get(tabId) ?? 0)) return
  shownRequestIds.set(tabId, requestId)
  chat.tabCounts[key] = total
}
