import { ref, shallowRef } from 'vue'
import { EVENT, type ChatMessage } from '@/chat/client/types'
import { chatClient, onChat } from '@/chat/session'
import { withChanges, withMessages, type HeldMessage } from './heldMessages'

/** The messages of one conversation: the newest page, older ones when asked for, and whatever happens to them. */
export function useMessages(conversationID: string, { onAdded }: { onAdded: (isOwn: boolean) => void }) {
  const messages = shallowRef<HeldMessage[]>([])
  const state = ref<'loading' | 'ready' | 'failed'>('loading')
  const older = ref<'some' | 'loading' | 'failed' | 'none'>('some')
  let next = ''
  let asked = 0

  async function getPage(before?: string) {
    const mine = ++asked
    const client = await chatClient()
    const { data } = await client.getMessageList({ conversationID, nextReqMessageID: before })
    if (mine !== asked) return
    next = data.nextReqMessageID
    older.value = data.reachedStart ? 'none' : 'some'
    return data.messageList
  }

  async function load() {
    state.value = 'loading'
    try {
      const page = await getPage()
      if (!page) return
      messages.value = withMessages(messages.value, page)
      state.value = 'ready'
    } catch (error) {
      console.error('chat', conversationID, error)
      state.value = 'failed'
    }
  }

  /** Gives the messages before the first one; `show` takes them in. */
  async function loadOlder(show: (page: () => void) => Promise<void>) {
    if (state.value !== 'ready' || older.value === 'loading' || older.value === 'none') return
    older.value = 'loading'
    try {
      const page = await getPage(next)
      if (page) await show(() => (messages.value = withMessages(messages.value, page)))
    } catch (error) {
      console.error('chat', conversationID, error)
      older.value = 'failed'
    }
  }

  const here = (list: ChatMessage[]) => list.filter(message => message.conversationID === conversationID)
  function add(list: ChatMessage[]) {
    const former = messages.value
    messages.value = withMessages(former, here(list))
    if (messages.value !== former) onAdded(here(list).some(({ flow }) => flow === 'out'))
  }
  const change = (list: ChatMessage[]) => (messages.value = withChanges(messages.value, here(list)))

  onChat(EVENT.MESSAGE_RECEIVED, ({ data }) => add(data))
  onChat(EVENT.MESSAGE_SENT, ({ data }) => add(data))
  onChat(EVENT.MESSAGE_READ, ({ data }) => change(data))
  onChat(EVENT.MESSAGE_RECALLED, ({ data }) => change(data))
  onChat(EVENT.MESSAGE_MODIFIED, ({ data }) => change(data))
  onChat(EVENT.SDK_RELOAD, () => {
    messages.value = []
    void load()
  })
  void load()
  return { messages, state, older, load, loadOlder }
}
