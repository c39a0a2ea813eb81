import { computed, markRaw, provide, reactive, watch } from 'vue'
import { chatClient } from '@/chat/currentClient'
import { sendToChat, syncIMInfo, showSendFailure } from '@/chat/sending'
import type { ChatClient, ChatMessage } from '@/chat/client/types'
import type { Recording } from '@/platform/recorder'
import { useSignedIn } from '@/stores/signedIn'
import { messageBuilders, tools } from '../extensions'
import { returning } from '../messages/outgoing'
import type { ChatContext } from '../chatContext'
import {
  partsOf,
  useChatDrafts,
  withoutAccepted,
  withRefused,
  type Entry,
  type Mention,
  type Written,
} from './chatDrafts'
import { inputContextKey, type InputContext, type Receiver } from './inputContext'

/** The message input of a chat page: what is written there, and how it goes out. */
export function provideInputContext(chat: ChatContext) {
  const { id, to, type } = chat
  const receiver: Receiver = { to, conversationType: type }
  const drafts = useChatDrafts()

  const text = computed({
    get: () => drafts.getDraft(id).text,
    set: written => drafts.setDraft(id, { ...drafts.getDraft(id), text: written }),
  })
  const quote = computed({ get: () => drafts.getDraft(id).quote, set: quoted => drafts.setQuote(id, quoted) })
  const mentions = computed({
    get: () => drafts.getDraft(id).mentions ?? [],
    set: (list: Mention[]) => drafts.setDraft(id, { ...drafts.getDraft(id), mentions: list }),
  })

  async function deliver(
    make: (client: ChatClient, receiver: Receiver) => ChatMessage,
    takeBack?: () => void,
  ): Promise<ChatMessage | undefined> {
    const user = useSignedIn().user?.userCode
    try {
      const message = make(await chatClient(), receiver)
      if (takeBack) returning.set(message.ID, 'input')
      return (await sendToChat(message)).data.message
    } catch (failure) {
      if (useSignedIn().user?.userCode !== user) return
      showSendFailure(failure)
      takeBack?.()
    }
  }

  function messageOf(written: Written, client: ChatClient): ChatMessage {
    for (const form of messageBuilders) {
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
      () => drafts.setDraft(id, withRefused(drafts.getDraft(id), entry)),
    )
    drafts.settle(id, entry)
    if (message) for (const form of messageBuilders) form.sent?.(message, chat)
  }

  function send() {
    const { unchanged, typed } = partsOf(drafts.getDraft(id))
    drafts.setDraft(id, { text: '', refused: [] })
    for (const entry of unchanged) void deliverText(entry)
    if (typed.text) void deliverText(markRaw(typed))
  }

  const sendVoice = (file: Recording) =>
    deliver((client, receiver) => client.createAudioMessage({ ...receiver, payload: { file } }))

  function erase() {
    const last = [...new Intl.Segmenter().segment(text.value)].at(-1)
    text.value = text.value.slice(0, last?.index)
  }

  /** The service may have a refused text all the same: its answer was lost, or the app has ended before it came. */
  function leaveAccepted(held: ChatMessage[]) {
    for (const { message } of drafts.getDraft(id).refused) {
      const accepted = held.find(({ ID }) => ID === message?.ID)
      if (!accepted) continue
      const draft = drafts.getDraft(id)
      const left = withoutAccepted(draft, accepted.ID)
      if (left === draft) continue
      drafts.setDraft(id, left)
      syncIMInfo(accepted)
    }
  }
  watch(() => chat.messages.held, leaveAccepted, { immediate: true })

  const input: InputContext = reactive({
    chat,
    text,
    quote,
    mentions,
    inputCursor: undefined,
    tools: markRaw(tools.filter(({ shows }) => shows?.(chat) ?? true)),
    send,
    sendVoice,
    deliver,
    erase,
  })
  provide(inputContextKey, input)
  return input
}
