import { effectScope, shallowRef, watch, type ShallowRef } from 'vue'
import { EVENT, type ChatMessage } from '@/chat/client/types'
import { withKeptFile } from '@/chat/client/unsentFiles'
import { onChat } from '@/chat/current'
import { localGet, localSave } from '@/platform/storage'
import { useRootStore } from '@/stores/root'

/** The `ID` of each message that goes back to where it was written when it is refused. */
export const returning = new Set<string>()

let shared: ShallowRef<ChatMessage[]> | undefined

/** The user's own messages on their way, of all conversations. They outlive the chat's page. */
export const useOutgoing = () => (shared ??= effectScope(true).run(follow)!)

const key = 'outgoing'

function follow() {
  /** What had not arrived when the app ended waits for another try. */
  const outgoing = shallowRef(
    (localGet<ChatMessage[]>(key) ?? []).map(
      message => ({ ...message, status: 'fail' as const }) as ChatMessage,
    ),
  )
  for (const message of outgoing.value)
    void withKeptFile(message).then(
      renewed => (outgoing.value = outgoing.value.map(held => (held === message ? renewed : held))),
    )
  // Texts are kept with the input.
  watch(
    outgoing,
    list =>
      localSave(
        key,
        list.filter(({ ID }) => !returning.has(ID)),
      ),
    { flush: 'sync' },
  )
  const without = (list: ChatMessage[]) =>
    outgoing.value.filter(({ ID }) => !list.some(message => message.ID === ID))

  /** Whatever can't go back into the input waits for another try, where it stands. */
  function refused(list: ChatMessage[]) {
    const failed = new Map(list.map(message => [message.ID, { ...message, status: 'fail' as const }]))
    const news = list.filter(({ ID }) => !outgoing.value.some(held => held.ID === ID))
    outgoing.value = [...outgoing.value, ...news]
      .filter(({ ID }) => !failed.has(ID) || !returning.has(ID))
      .map(message => failed.get(message.ID) ?? message)
  }

  onChat(EVENT.MESSAGE_SENDING, ({ data }) => (outgoing.value = [...without(data), ...data]))
  onChat(EVENT.MESSAGE_SENT, ({ data }) => (outgoing.value = without(data)))
  onChat(EVENT.MESSAGE_FAILED, ({ data }) => refused(data))
  // A new session brings a new client, which says itself what it sends on.
  watch(
    () => useRootStore().isTimLogin,
    isLogin => isLogin || refused(outgoing.value.filter(({ status }) => status === 'sending')),
    { flush: 'sync' },
  )
  // The next user of the phone has sent none of them.
  watch(
    () => useRootStore().user?.userCode,
    () => (outgoing.value = []),
    { flush: 'sync' },
  )
  return outgoing
}
