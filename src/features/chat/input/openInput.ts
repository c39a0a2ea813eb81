import { computed, inject, markRaw, provide, reactive, type InjectionKey } from 'vue'
import { chatClient, onChat } from '@/chat/current'
import { imSendMessage, tellRefusal } from '@/chat/sending'
import type { ChatClient, ChatMessage } from '@/chat/client/types'
import type { Recording } from '@/platform/recorder'
import { useRootStore } from '@/stores/root'
import { textForms } from '../extensions'
import type { OpenChat } from '../openChat'
import { partsOf, useDrafts, withoutAccepted, withRefused, type Entry } from './drafts'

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
  const drafts = useDrafts()

  const text = computed({
    get: () => drafts.of(id).text,
    set: written => drafts.keep(id, { ...drafts.of(id), text: written }),
  })

  function messageOf(client: ChatClient, written: string): ChatMessage {
    for (const form of textForms) {
      const message = form(written, input, client)
      if (message) return message
    }
    return client.createTextMessage({ to, conversationType: type, payload: { text: written } })
  }

  /** The user is told of a refusal, and `takeBack` called: unless someone else has signed in meanwhile. */
  async function deliver(make: (client: ChatClient) => ChatMessage, takeBack?: () => void) {
    const user = useRootStore().user?.userCode
    try {
      await imSendMessage(make(await chatClient()))
    } catch (failure) {
      if (useRootStore().user?.userCode !== user) return
      tellRefusal(failure)
      takeBack?.()
    }
  }

  const deliverText = (entry: Entry) =>
    deliver(
      client => (entry.message ??= messageOf(client, entry.text)),
      () => drafts.keep(id, withRefused(drafts.of(id), entry)),
    )

  /** Sends what was written. What was refused before and stands unchanged goes again as the message it was. */
  function send() {
    const { unchanged, typed } = partsOf(drafts.of(id))
    drafts.keep(id, { text: '', refused: [] })
    for (const entry of unchanged) void deliverText(entry)
    if (typed) void deliverText(markRaw({ text: typed }))
  }

  /** A refused one waits in the list for another try. */
  const sendVoice = (file: Recording) =>
    deliver(client => client.createAudioMessage({ to, conversationType: type, payload: { file } }))

  /** Takes the last character away, as the keyboard would. */
  function erase() {
    const last = [...new Intl.Segmenter().segment(text.value)].at(-1)
    text.value = text.value.slice(0, last?.index)
  }

  function accepted({ data }: { data: ChatMessage[] }) {
    if (!drafts.of(id).refused.length) return
    for (const { ID } of data) drafts.keep(id, withoutAccepted(drafts.of(id), ID))
  }
  onChat('messageReceived', accepted)
  onChat('messageSent', accepted)

  const input = reactive({ chat, text, send, sendVoice, erase })
  provide(key, input)
  return input
}
