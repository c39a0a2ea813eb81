import { computed, inject, markRaw, provide, reactive, watch, type InjectionKey } from 'vue'
import { chatClient } from '@/chat/current'
import { imSendMessage, tellRefusal } from '@/chat/sending'
import type { ChatClient, ChatMessage, ConversationType } from '@/chat/client/types'
import type { Recording } from '@/platform/recorder'
import { useRootStore } from '@/stores/root'
import { textForms, tools } from '../extensions'
import { returning } from '../messages/outgoing'
import type { OpenChat } from '../openChat'
import {
  partsOf,
  useDrafts,
  withoutAccepted,
  withRefused,
  type Entry,
  type Mention,
  type Written,
} from './drafts'

/** Where a message goes: the first half of what the client makes one of. */
export interface Receiver {
  to: string
  conversationType: ConversationType
}

/** The message input of one chat page, as its tools see it. */
export type OpenInput = ReturnType<typeof openInput>

const key: InjectionKey<OpenInput> = Symbol('input')

/** The input that the calling component stands in. */
export function useOpenInput() {
  const input = inject(key)
  if (!input) throw new Error('This belongs into the message input')
  return input
}

export function openInput(chat: OpenChat) {
  const { id, to, type } = chat
  const receiver: Receiver = { to, conversationType: type }
  const drafts = useDrafts()

  const text = computed({
    get: () => drafts.of(id).text,
    set: written => drafts.keep(id, { ...drafts.of(id), text: written }),
  })
  const quote = computed({ get: () => drafts.of(id).quote, set: quoted => drafts.setQuote(id, quoted) })
  const mentions = computed({
    get: () => drafts.of(id).mentions ?? [],
    set: (list: Mention[]) => drafts.keep(id, { ...drafts.of(id), mentions: list }),
  })

  /**
   * Sends what a tool makes, and gives the message once the service has it. The user is told of a refusal,
   * unless someone else has signed in meanwhile. Then the message waits in the list for another try, or is
   * taken back by who can.
   */
  async function deliver(
    make: (client: ChatClient, receiver: Receiver) => ChatMessage,
    takeBack?: () => void,
  ): Promise<ChatMessage | undefined> {
    const user = useRootStore().user?.userCode
    try {
      const message = make(await chatClient(), receiver)
      if (takeBack) returning.add(message.ID)
      return (await imSendMessage(message)).data.message
    } catch (failure) {
      if (useRootStore().user?.userCode !== user) return
      tellRefusal(failure)
      takeBack?.()
    }
  }

  function messageOf(written: Written, client: ChatClient): ChatMessage {
    for (const form of textForms) {
      const message = form.make(written, client, receiver)
      if (message) return message
    }
    return client.createTextMessage({ ...receiver, payload: { text: written.text } })
  }

  async function deliverText(entry: Entry) {
    drafts.setSending(id, entry)
    const message = await deliver(
      client => {
        entry.message ??= messageOf(entry, client)
        drafts.setSending(id, entry)
        return entry.message
      },
      () => drafts.keep(id, withRefused(drafts.of(id), entry)),
    )
    drafts.settle(id, entry)
    if (message) for (const form of textForms) form.sent?.(message, chat)
  }

  /** Sends what was written. What was refused before and stands unchanged goes again as the message it was. */
  function send() {
    const { unchanged, typed } = partsOf(drafts.of(id))
    drafts.keep(id, { text: '', refused: [] })
    for (const entry of unchanged) void deliverText(entry)
    if (typed.text) void deliverText(markRaw(typed))
  }

  const sendVoice = (file: Recording) =>
    deliver((client, receiver) => client.createAudioMessage({ ...receiver, payload: { file } }))

  /** Takes the last character away, as the keyboard would. */
  function erase() {
    const last = [...new Intl.Segmenter().segment(text.value)].at(-1)
    text.value = text.value.slice(0, last?.index)
  }

  /** The service may have a refused text all the same: its answer was lost, or the app has ended before it came. */
  function leaveAccepted(held: ChatMessage[]) {
    for (const { message } of drafts.of(id).refused)
      if (message && held.some(({ ID }) => ID === message.ID))
        drafts.keep(id, withoutAccepted(drafts.of(id), message.ID))
  }
  watch(() => chat.messages.held, leaveAccepted, { immediate: true })

  const input = reactive({
    chat,
    text,
    quote,
    mentions,
    /** Set to a place in the text, it brings the cursor there, and the keyboard. */
    inputCursor: undefined as number | undefined,
    /** What the panel under the bar offers here. */
    tools: markRaw(tools.filter(({ shows }) => shows?.(chat) ?? true)),
    send,
    sendVoice,
    deliver,
    erase,
  })
  provide(key, input)
  return input
}
