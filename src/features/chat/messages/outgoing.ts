import { effectScope, shallowRef, watch, type ShallowRef } from 'vue'
import { EVENT, TYPES, type ChatMessage } from '@/chat/client/types'
import { onChat } from '@/chat/current'
import { useRootStore } from '@/stores/root'

let shared: ShallowRef<ChatMessage[]> | undefined

/** The user's own messages on their way, of all conversations. They outlive the chat's page. */
export const useOutgoing = () => (shared ??= effectScope(true).run(follow)!)

function follow() {
  const outgoing = shallowRef<ChatMessage[]>([])
  const without = (list: ChatMessage[]) =>
    outgoing.value.filter(({ ID }) => !list.some(message => message.ID === ID))

  /** A refused text goes back into the input; a voice can't, so it waits for another try. */
  function refused(list: ChatMessage[]) {
    const voices = list.filter(({ type }) => type === TYPES.SOUND)
    outgoing.value = [...without(list), ...voices.map(voice => ({ ...voice, status: 'fail' as const }))]
  }

  onChat(EVENT.MESSAGE_SENDING, ({ data }) => (outgoing.value = [...without(data), ...data]))
  onChat(EVENT.MESSAGE_SENT, ({ data }) => (outgoing.value = without(data)))
  onChat(EVENT.MESSAGE_FAILED, ({ data }) => refused(data))
  // A new session brings a new client, which says itself what it sends on.
  watch(
    () => useRootStore().isTimLogin,
    () => refused(outgoing.value.filter(({ status }) => status === 'sending')),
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
