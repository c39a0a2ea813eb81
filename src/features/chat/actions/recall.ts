import { toast } from '@/app/toasts'
import { recallPermission } from '@/chat/client/recall'
import type { ChatMessage } from '@/chat/client/types'
import { chatNow } from '@/chat/currentClient'
import { removeMessage } from '@/chat/pendingRemovals'
import { ask } from '@/components/dialogs/ask'
import { useSignedIn } from '@/stores/signedIn'
import type { ChatContext } from '../chatContext'

/** Whether the time limit for recalling a message, one day, has passed. */
export const isTooOldToRecall = (message: ChatMessage) =>
  recallPermission(message, { user: message.from, now: chatNow() }) === 'late'

/** Whether the user sent the message or owns the group. Shows a toast if not. */
function checkPermission(message: ChatMessage, { isGroup, conversation }: ChatContext) {
  const user = useSignedIn().user?.userCode
  const ownerID = conversation?.groupProfile?.ownerID
  if (recallPermission(message, { user, ownerID, now: chatNow() }) !== 'stranger') return true
  toast(isGroup ? '非消息发送者与群拥有者操作' : '仅本人能操作')
  return false
}

/** Recalls a message for everyone. The chat client then updates the list. */
export const revokeMsg = (message: ChatMessage, chat: ChatContext) =>
  checkPermission(message, chat) && removeMessage({ act: 'recall', message })

/** Deletes a message for this user only, on all their devices. */
export async function deleteMsg(message: ChatMessage, chat: ChatContext) {
  if (!checkPermission(message, chat)) return
  const dialogOptions = { yes: '删除', danger: true }
  if (await ask('只从自己的聊天记录中删除，其他人仍能看到', dialogOptions))
    removeMessage({ act: 'delete', message })
}
