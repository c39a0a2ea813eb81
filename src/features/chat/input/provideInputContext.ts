import { computed, markRaw, provide, reactive, watch } from 'vue'
import { chatClient } from '@/chat/currentClient'
import { sendToChat, syncIMInfo, showSendFailure } from '@/chat/sending'
import type { ChatClient, ChatMessage } from '@/chat/client/types'
import type { Recording } from '@/platform/recorder'
import { useSignedIn } from '@/stores/signedIn'
import { messageBuilders, tools } from '../extensions'
import { refusalTargets } from '../messages/outgoing'
import type { ChatContext } from '../chatContext'
import {
  splitDraft,
  useChatDrafts,
  withoutAccepted,
  withRefused,
  type OutgoingText,
  type Mention,
  type ComposedText,
} from './chatDrafts'
import { inputContextKey, type InputContext, type Receiver } from './inputContext'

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

  async function sendMessage(
    make: (client: ChatClient, receiver: Receiver) => ChatMessage,
    onRefused?: () => void,
  ): Promise<ChatMessage | undefined> {
    const user = useSignedIn().user?.userCode
    try {
      const message = make(await chatClient(), receiver)
      if (onRefused) refusalTargets.set(message.ID, 'input')
      return (await sendToChat(message)).data.message
    } catch (failure) {
      if (useSignedIn().user?.userCode !== user) return
      showSendFailure(failure)
      onRefused?.()
    }
  }

  function buildMessage(composed: ComposedText, client: ChatClient): ChatMessage {
    for (const builder of messageBuilders) {
      const message = builder.build(composed, client, receiver)
      if (message) return message
    }
    return client.createTextMessage({ ...receiver, payload: { text: composed.text } })
  }

  async function sendText(entry: OutgoingText) {
    drafts.setSending(id, entry)
    const message = await sendMessage(
      client => {
        entry.message ??= buildMessage(entry, client)
        drafts.setSending(id, entry)
        return entry.message
      },
      () => drafts.setDraft(id, withRefused(drafts.getDraft(id), entry)),
    )
    drafts.removeSending(id, entry)
    if (message) for (const builder of messageBuilders) builder.onSent?.(message, chat)
  }

  function send() {
    const { unchanged, typed } = splitDraft(drafts.getDraft(id))
    drafts.setDraft(id, { text: '', refused: [] })
    for (const entry of unchanged) void sendText(entry)
    if (typed.text) void sendText(markRaw(typed))
  }

  const sendVoice = (file: Recording) =>
    sendMessage((client, receiver) => client.createAudioMessage({ ...receiver, payload: { file } }))

  function deleteLastCharacter() {
    const last = [...new Intl.Segmenter().segment(text.value)].at(-1)
    text.value = text.value.slice(0, last?.index)
  }

  function removeAccepted(loaded: ChatMessage[]) {
    for (const { message } of drafts.getDraft(id).refused) {
      const accepted = loaded.find(({ ID }) => ID === message?.ID)
      if (!accepted) continue
      const draft = drafts.getDraft(id)
      const remaining = withoutAccepted(draft, accepted.ID)
      if (remaining === draft) continue
      drafts.setDraft(id, remaining)
      syncIMInfo(accepted)
    }
  }
  watch(() => chat.messages.loaded, removeAccepted, { immediate: true })

  const input: InputContext = reactive({
    chat,
    text,
    quote,
    mentions,
    cursorToSet: undefined,
    tools: markRaw(tools.filter(({ shows }) => shows?.(chat) ?? true)),
    send,
    sendVoice,
    sendMessage,
    deleteLastCharacter,
  })
  provide(inputContextKey, input)
  return input
}
