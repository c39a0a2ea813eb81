import { toast } from '@/app/toasts'
import { useChatStore } from '@/stores/chat'
import { getForUser, saveForUser } from '@/stores/userStorage'
import { CODE, type ChatFailure, type ChatMessage } from './client/types'
import { askClient } from './currentClient'
import { showOfflineToast } from './sending'

/** A message that its user takes back from everyone, or removes for themselves. */
interface Removal {
  act: 'recall' | 'delete'
  message: ChatMessage
}

const names = { recall: '撤回', delete: '删除' }

/** Those that the service has not confirmed. They wait on the phone for a line, also when the app ends. */
const key = 'withdrawals'
const waiting = () => getForUser<Removal[]>(key) ?? []
const isSame = (one: Removal) => (other: Removal) =>
  one.act === other.act && one.message.ID === other.message.ID

const underWay = new Set<string>()

export async function removeMessage(withdrawal: Removal) {
  const { act, message } = withdrawal
  const others = () => waiting().filter(other => !isSame(withdrawal)(other))
  saveForUser(key, [...others(), withdrawal])
  const end = showOfflineToast(`网络未连接，恢复后自动${names[act]}`)
  const mark = act + message.ID
  if (underWay.has(mark)) return end()
  underWay.add(mark)
  try {
    if (act === 'delete') await askClient(client => client.deleteMessages([message]))
    else {
      const { data } = await askClient(client => client.recallMessage(message))
      useChatStore().setRevokeMessage(data.message)
    }
    saveForUser(key, others())
    toast(`消息${names[act]}成功`)
  } catch (error) {
    const { code } = error as ChatFailure
    // The next connection takes it up again.
    if (code === CODE.NO_LINE || code === CODE.CLOSED) return
    console.error(act, error)
    saveForUser(key, others())
    toast(`消息${names[act]}失败`)
  } finally {
    underWay.delete(mark)
    end()
  }
}

/** There is a line again. */
export const retryPendingRemovals = () => waiting().forEach(removeMessage)
