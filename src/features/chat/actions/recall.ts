import { $t } from '@/app/notices'
import type { ChatMessage } from '@/chat/client/types'
import { askClient, chatNow } from '@/chat/current'
import { useChatStore } from '@/stores/chat'
import { useRootStore } from '@/stores/root'
import type { OpenChat } from '../openChat'

/** Seconds after which a message can't be recalled any more. */
const recallTime = 86_400

export const isTimeout = ({ time }: ChatMessage) => Math.floor(chatNow() / 1000) - time > recallTime

/** Messages belong to their senders; a group's owner may act on all of them. Anybody else is told so. */
function checkMsgOperator({ from }: ChatMessage, { isGroup, conversation }: OpenChat) {
  const me = useRootStore().user?.userCode
  if (from === me || (isGroup && conversation?.groupProfile?.ownerID === me)) return true
  $t(isGroup ? '非消息发送者与群拥有者操作' : '仅本人能操作')
  return false
}

/** Takes a message back from everyone. The list learns it from the chat client. */
export async function revokeMsg(message: ChatMessage, chat: OpenChat) {
  if (!checkMsgOperator(message, chat)) return
  try {
    const { data } = await askClient(client => client.recallMessage(message))
    useChatStore().setRevokeMessage(data.message)
    $t('消息撤回成功')
  } catch (error) {
    console.error('recall', error)
    $t('消息撤回失败')
  }
}

/** Removes a message from the user's own side of the chat, on all their phones. */
export async function deleteMsg(message: ChatMessage, chat: OpenChat) {
  if (!checkMsgOperator(message, chat)) return
  try {
    await askClient(client => client.deleteMessages([message]))
    $t('消息删除成功')
  } catch (error) {
    console.error('delete', error)
    $t('消息删除失败')
  }
}
