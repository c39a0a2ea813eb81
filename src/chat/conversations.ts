import { toRaw } from 'vue'
import { afterNavigation, type Navigation } from '@/app/navigation/pageStack'
import { useChatStore, type ConversationOption, type ListedConversation } from '@/stores/chat'
import type { Conversation, FriendApplications } from './client/types'
import { currentClient } from './currentClient'
import { removeNotices } from './systemNotices'

const option = (name: string, color: string, method: ConversationOption['method']) => ({
  name,
  color,
  method,
  style: { backgroundColor: color },
})
const pin = option('置顶', '#3c9cff', 'pinConversation')
const unpin = option('取消置顶', '#f9ae3d', 'pinConversation')
const remove = option('删除', '#f56c6c', 'deleteConversation')

const listedConversations = new WeakMap<Conversation, ListedConversation>()
/** Unchanged conversations stay the same objects, so that their rows aren't rendered again. */
function toListed(conversation: Conversation) {
  const existing = listedConversations.get(conversation) ?? {
    ...conversation,
    options: [conversation.isPinned ? unpin : pin, remove],
  }
  listedConversations.set(conversation, existing)
  return existing
}

let latestRun = 0
/**
 * Loads the conversations and updates the unread count. Returns undefined if the chat isn't ready or the list was
 * loaded again in the meantime.
 */
async function readList() {
  const chat = useChatStore()
  if (!chat.isReady) return
  const thisRun = ++latestRun
  const client = currentClient()
  const answer = await client?.getConversationList()
  if (!answer || thisRun !== latestRun || !chat.isReady || client !== currentClient()) return
  const list = answer.data.conversationList
  chat.setUnreadMessages(list.reduce((sum, { unreadCount }) => sum + unreadCount, 0))
  // Removes notices of recalled messages: no event reports recalls from before the app was opened.
  const recalled = new Set(list.flatMap(({ lastMessage: last }) => (last?.isRevoked && last.ID) || []))
  removeNotices(({ message = '' }) => recalled.has(message))
  return list.map(toListed)
}

const firstBatch = 20
const nextBatch = 10
const pause = () => new Promise(resolve => setTimeout(resolve, 50))

/**
 * Refreshes the list in batches, so that the top of a long list shows at once. The first batch is longer than the
 * current list, so that no row disappears for a moment, even if there are new conversations.
 */
export async function updateConversationList() {
  const list = await readList()
  if (!list) return
  const chat = useChatStore()
  let count = Math.max(firstBatch, chat.conversationList.length + nextBatch)
  let shown = list.slice(0, count)
  chat.setList(shown)
  do {
    await pause()
    // Stops if something else has changed or cleared the list in the meantime.
    if (toRaw(chat.conversationList) !== shown) return
    count += nextBatch
    shown = list.slice(0, count)
    chat.setList(shown)
  } while (count < list.length)
}

/** Refreshes the whole list at once. */
export async function refreshChatList() {
  const list = await readList()
  if (list) useChatStore().setList(list)
}

export function updateFriendApplication({ data }: { data: FriendApplications }) {
  const chat = useChatStore()
  chat.setFriendApplicationList(data.friendApplicationList)
  chat.setFriendApplicationCount(data.unreadCount)
}

const refreshAfter = (kind: Navigation) => void (kind !== 'relaunch' && refreshChatList())

/** Refreshes the conversation list after each page change except `relaunch`. Further calls have no effect. */
export const refreshAfterNavigation = () => afterNavigation(refreshAfter)
