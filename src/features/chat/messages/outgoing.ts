import { effectScope, shallowRef, watch, type ShallowRef } from 'vue'
import { EVENT, type ChatMessage } from '@/chat/client/types'
import { withStoredFile } from '@/chat/client/unsentFiles'
import { onChat } from '@/chat/currentClient'
import { useChatStore } from '@/stores/chat'
import { getForUser, saveForUser } from '@/stores/userStorage'
import { useSignedIn } from '@/stores/signedIn'

/**
 * Where each message goes back to, by its `ID`, when it is refused: a text into the input, which keeps it, too; a
 * forwarded one to the ticks of the chat that it comes from, as long as that stands.
 */
export const returning = new Map<string, 'input' | 'ticked'>()

let shared: ShallowRef<ChatMessage[]> | undefined

/** The user's own messages on their way, of all conversations. They outlive the chat's page. */
export const useOutgoing = () => (shared ??= effectScope(true).run(follow)!)

const key = 'outgoing'
const asFailed = (message: ChatMessage): ChatMessage => ({ ...message, status: 'fail' })

function follow() {
  const outgoing = shallowRef<ChatMessage[]>([])
  /** What had not arrived when the app or the session ended waits for another try. */
  function takeKept() {
    outgoing.value = (getForUser<ChatMessage[]>(key) ?? []).map(asFailed)
    for (const message of outgoing.value)
      void withStoredFile(message).then(
        renewed => (outgoing.value = outgoing.value.map(held => (held === message ? renewed : held))),
      )
  }
  takeKept()
  watch(
    outgoing,
    list =>
      saveForUser(
        key,
        list.filter(({ ID }) => returning.get(ID) !== 'input'),
      ),
    { flush: 'sync' },
  )
  const without = (list: ChatMessage[]) =>
    outgoing.value.filter(({ ID }) => !list.some(message => message.ID === ID))

  /** Whatever can't go back into the input waits for another try, where it stands. */
  function refused(list: ChatMessage[]) {
    const failed = new Map(list.map(message => [message.ID, asFailed(message)]))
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
    () => useChatStore().isLoggedIn,
    isLogin => {
      if (isLogin) return
      for (const [ID, place] of returning) if (place === 'ticked') returning.delete(ID)
      refused(outgoing.value.filter(({ status }) => status === 'sending'))
    },
    { flush: 'sync' },
  )
  // The next user of the phone has sent none of them.
  watch(() => useSignedIn().user?.userCode, takeKept, { flush: 'sync' })
  return outgoing
}
