import { toast } from '@/app/toasts'
import { useChatStore } from '@/stores/chat'
import { getForUser, saveForUser } from '@/stores/userStorage'
import { CODE, type ChatFailure, type ChatMessage } from './client/types'
import { askClient } from './currentClient'
import { showOfflineToast } from './sending'

/** A message to recall for everyone, or to delete for the current user. */
interface Removal {
  act: 'recall' | 'delete'
  message: ChatMessage
}

const actionNames = { recall: '撤回', delete: '删除' }

/** Storage key for removals that the service hasn't confirmed yet. */
const key = 'withdrawals'
const pendingRemovals = () => getForUser<Removal[]>(key) ?? []
const isSame = (one: Removal) => (other: Removal) =>
  one.act === other.act && one.message.ID === other.message.ID

const running = new Set<string>()

export async function removeMessage(removal: Removal) {
  const { act, message } = removal
  const others = () => pendingRemovals().filter(other => !isSame(removal)(other))
  saveForUser(key, [...others(), removal])
  const stopToast = showOfflineToast(`网络未连接，恢复后自动${actionNames[act]}`)
  const runKey = act + message.ID
  if (running.has(runKey)) return stopToast()
  running.add(runKey)
  try {
    if (act === 'delete') await askClient(client => client.deleteMessages([message]))
    else {
      const { data } = await askClient(client => client.recallMessage(message))
      useChatStore().setRevokeMessage(data.message)
    }
    saveForUser(key, others())
    toast(`消息${actionNames[act]}成功`)
  } catch (error) {
    const { code } = error as ChatFailure
    // `retryPendingRemovals` tries again after reconnecting.
    if (code === CODE.NO_LINE || code === CODE.CLOSED) return
    console.error(act, error)
    saveForUser(key, others())
    toast(`消息${actionNames[act]}失败`)
  } finally {
    running.delete(runKey)
    stopToast()
  }
}

export const retryPendingRemovals = () => pendingRemovals().forEach(removeMessage)
