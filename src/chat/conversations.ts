import { toRaw } from 'vue'
import { afterNavigation, type Navigation } from '@/app/navigation/pageStack'
import { useChatStore, type ConversationSwipeOption, type ListedConversation } from '@/stores/chat'
import type { Conversation, FriendApplications } from './client/types'
import { currentClient } from './currentClient'
import { removeNotices } from './systemNotices'

const option = (name: string, color: string, method: ConversationSwipeOption['method']) => ({
  name,
  color,
  method,
  style: { backgroundColor: color },
})
const pin = option('置顶', '#3c9cff', 'pinConversation')
const unpin = option('取消置顶', '#f9ae3d', 'pinConversation')
const remove = option('删除', '#f56c6c', 'deleteConversation')

const known = new WeakMap<Conversation, ListedConversation>()
/** An unchanged conversation stays the same record, so that its row is not drawn again. */
function listed(conversation: Conversation) {
  const held = known.get(conversation) ?? {
    ...conversation,
    options: [conversation.isPinned ? unpin : pin, remove],
  }
  known.set(conversation, held)
  return held
}

let asked = 0
/**
 * The chat's conversations as they are now, with the unread total brought up to date. Nothing when
 * a newer list was asked for meanwhile or the chat has ended.
 */
async function readList() {
  const chat = useChatStore()
  if (!chat.isReady) return
  const mine = ++asked
  const client = currentClient()
  const answer = await client?.getConversationList()
  if (!answer || mine !== asked || !chat.isReady || client !== currentClient()) return
  const list = answer.data.conversationList
  chat.setUnreadMessages(list.reduce((sum, { unreadCount }) => sum + unreadCount, 0))
  // Nothing else tells what was recalled while the app was closed.
  const recalled = new Set(list.flatMap(({ lastMessage: last }) => (last?.isRevoked && last.ID) || []))
  removeNotices(({ message = '' }) => recalled.has(message))
  return list.map(listed)
}

const firstBatch = 20
const nextBatch = 10
const pause = () => new Promise(resolve => setTimeout(resolve, 50))

/**
 * Renews the list in batches, so that the top of a long one shows at once. The first batch is at
 * least as long as the list that showed before, so that no row disappears for a moment.
 */
export async function updateConversationList() {
  const list = await readList()
  if (!list) return
  const chat = useChatStore()
  let count = Math.max(firstBatch, chat.conversationList.length)
  let shown = list.slice(0, count)
  chat.setList(shown)
  do {
    await pause()
    // Any newer list, an emptied one too, ends this one.
    if (toRaw(chat.conversationList) !== shown) return
    count += nextBatch
    shown = list.slice(0, count)
    chat.setList(shown)
  } while (count < list.length)
}

/** Renews the list as a whole. */
export async function refreshChatList() {
  const list = await readList()
  if (list) useChatStore().setList(list)
}

export function updateFriendApplication({ data }: { data: FriendApplications }) {
  const chat = useChatStore()
  chat.setFriendApplicationList(data.friendApplicationList)
  chat.setFriendApplicationCount(data.unreadCount)
}

const renewAfter = (kind: Navigation) => void (kind !== 'relaunch' && refreshChatList())

/** Renews the list after each page that was opened, left or replaced. Once is enough. */
export const followPages = () => afterNavigation(renewAfter)
