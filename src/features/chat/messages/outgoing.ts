import { effectScope, shallowRef, watch, type ShallowRef } from 'vue'
import { EVENT, type ChatMessage } from '@/chat/client/types'
import { withStoredFile } from '@/chat/client/unsentFiles'
import { onChat } from '@/chat/currentClient'
import { useChatStore } from '@/stores/chat'
import { getForUser, saveForUser } from '@/stores/userStorage'
import { useSignedIn } from '@/stores/signedIn'

/**
 * By message `ID`: whether a message that can't be sent returns to the input, or stays selected ("ticked") in the
 * chat from which it is forwarded.
 */
export const refusalTargets = new Map<string, 'input' | 'ticked'>()

let shared: ShallowRef<ChatMessage[]> | undefined

/** The user's messages that are being sent or have failed, in all conversations. */
export const useOutgoing = () => (shared ??= effectScope(true).run(trackOutgoing)!)

const storageKey = 'outgoing'
const asFailed = (message: ChatMessage): ChatMessage => ({ ...message, status: 'fail' })

function trackOutgoing() {
  const outgoing = shallowRef<ChatMessage[]>([])
  /** Loads the user's unsent messages for a retry. */
  function restoreStored() {
    outgoing.value = (getForUser<ChatMessage[]>(storageKey) ?? []).map(asFailed)
    for (const message of outgoing.value)
      void withStoredFile(message).then(
        renewed => (outgoing.value = outgoing.value.map(other => (other === message ? renewed : other))),
      )
  }
  restoreStored()
  watch(
    outgoing,
    list =>
      saveForUser(
        storageKey,
        list.filter(({ ID }) => refusalTargets.get(ID) !== 'input'),
      ),
    { flush: 'sync' },
  )
  const without = (list: ChatMessage[]) =>
    outgoing.value.filter(({ ID }) => !list.some(message => message.ID === ID))

  /** Failed messages stay in the list for a retry, unless they return to the input or stay selected for forwarding. */
  function markFailed(list: ChatMessage[]) {
    const failed = new Map(list.map(message => [message.ID, asFailed(message)]))
    const unknown = list.filter(({ ID }) => !outgoing.value.some(other => other.ID === ID))
    outgoing.value = [...outgoing.value, ...unknown]
      .filter(({ ID }) => !failed.has(ID) || !refusalTargets.has(ID))
      .map(message => failed.get(message.ID) ?? message)
  }

  onChat(EVENT.MESSAGE_SENDING, ({ data }) => (outgoing.value = [...without(data), ...data]))
  onChat(EVENT.MESSAGE_SENT, ({ data }) => (outgoing.value = without(data)))
  onChat(EVENT.MESSAGE_FAILED, ({ data }) => markFailed(data))
  // Without a client, unfinished messages count as failed until the next client reports that it sends them.
  watch(
    () => useChatStore().isLoggedIn,
    isLogin => {
      if (isLogin) return
      for (const [ID, place] of refusalTargets) if (place === 'ticked') refusalTargets.delete(ID)
      markFailed(outgoing.value.filter(({ status }) => status === 'sending'))
    },
    { flush: 'sync' },
  )
  // Each user of the phone has their own messages.
  watch(() => useSignedIn().user?.userCode, restoreStored, { flush: 'sync' })
  return outgoing
}
