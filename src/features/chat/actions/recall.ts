import { toast } from '@/app/toasts'
import { recallPermission } from '@/chat/client/recall'
import type { ChatMessage } from '@/chat/client/types'
import { chatNow } from '@/chat/currentClient'
import { removeMessage } from '@/chat/pendingRemovals'
import { ask } from '@/components/dialogs/ask'
import { useSignedIn } from '@/stores/signedIn'
import type { ChatContext } from '../chatContext'

/** It can't be recalled any more, whoever asks. */
export const isTooOldToRecall = (message: ChatMessage) =>
  recallPermission(message, { user: message.from, now: chatNow() }) === 'late'

/** Messages belong to their senders; a group's owner may act on all of them. Anybody else is told so. */
function checkMsgOperator(message: ChatMessage, { isGroup, conversation }: ChatContext) {
  const user = useSignedIn().user?.userCode
  const ownerID = conversation?.groupProfile?.ownerID
  if (recallPermission(message, { user, ownerID, now: chatNow() }) !== 'stranger') return true
  toast(isGroup ? '非消息发送者与群拥有者操作' : '仅本人能操作')
  return false
}

/** Takes a message back from everyone. The list learns it from the chat client. */
export const revokeMsg = (message: ChatMessage, chat: ChatContext) =>
  checkMsgOperator(message, chat) && removeMessage({ act: 'recall', message })

/** Removes a message from the user's own side of the chat, on all their phones. */
export async function deleteMsg(message: ChatMessage, chat: ChatContext) {
  if (!checkMsgOperator(message, chat)) return
  const words = { yes: '删除', danger: true }
  if (await ask('只从自己的聊天记录中删除，其他人仍能看到', words)) removeMessage({ act: 'delete', message })
}
