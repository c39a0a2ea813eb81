import { toast } from '@/app/notices'
import { useChatStore } from '@/stores/chat'
import { ownGet, ownSave } from '@/stores/ownStorage'
import { CODE, type ChatFailure, type ChatMessage } from './client/types'
import { askClient } from './current'
import { tellOffline } from './sending'

/** A message that its user takes back from everyone, or removes for themselves. */
interface Withdrawal {
  act: 'recall' | 'delete'
  message: ChatMessage
}

const names = { recall: '撤回', delete: '删除' }

/** Those that the service has not confirmed. They wait on the phone for a line, also when the app ends. */
const key = 'withdrawals'
const waiting = () => ownGet<Withdrawal[]>(key) ?? []
const isSame = (one: Withdrawal) => (other: Withdrawal) =>
  one.act === other.act && one.message.ID === other.message.ID

const underWay = new Set<string>()

export async function withdraw(withdrawal: Withdrawal) {
  const { act, message } = withdrawal
  const others = () => waiting().filter(other => !isSame(withdrawal)(other))
  ownSave(key, [...others(), withdrawal])
  const end = tellOffline(`网络未连接，恢复后自动${names[act]}`)
  const mark = act + message.ID
  if (underWay.has(mark)) return end()
  underWay.add(mark)
  try {
    if (act === 'delete') await askClient(client => client.deleteMessages([message]))
    else {
      const { data } = await askClient(client => client.recallMessage(message))
      useChatStore().setRevokeMessage(data.message)
    }
    ownSave(key, others())
    toast(`消息${names[act]}成功`)
  } catch (error) {
    const { code } = error as ChatFailure
    // The next connection takes it up again.
    if (code === CODE.NO_LINE || code === CODE.CLOSED) return
    console.error(act, error)
    ownSave(key, others())
    toast(`消息${names[act]}失败`)
  } finally {
    underWay.delete(mark)
    end()
  }
}

/** There is a line again. */
export const sendWaitingWithdrawals = () => waiting().forEach(withdraw)
