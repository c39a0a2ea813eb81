import { computed, reactive, ref, shallowRef } from 'vue'
import { throttle } from '@/app/timing'
import { EVENT, TYPES, type ChatMessage, type MessagePage } from '@/chat/client/types'
import { deleteUnsentFile } from '@/chat/client/unsentFiles'
import { askClient, onChat } from '@/chat/currentClient'
import { sendToChat, syncIMInfo, showSendFailure } from '@/chat/sending'
import { useSignedIn } from '@/stores/signedIn'
import { registerFile } from '../files/chatFolder'
import {
  withChanges,
  withRowState,
  withMessages,
  withRead,
  withUnsent,
  type LoadedMessage,
  type RowState,
} from './loadedMessages'
import type { ChatMessages } from '../chatContext'
import { noticeKindOf, showsNothing } from './notices'
import { useOutgoing } from './outgoing'

export function useMessages(conversationID: string): ChatMessages {
  const loaded = shallowRef<LoadedMessage[]>([])
  const allOutgoing = useOutgoing()
  const hideNotices = ref(false)
  /** Until the newest page has loaded or failed. Messages of others that arrive earlier are shown with it. */
  const isOpening = ref(true)
  const visible = computed(() =>
    loaded.value.filter(
      message =>
        !message.isDeleted &&
        !(hideNotices.value && noticeKindOf(message)?.isReduced) &&
        (!isOpening.value || message.flow === 'out'),
    ),
  )
  const rows = computed(() => {
    const { userCode, nickName = '', avatar = '' } = useSignedIn().user ?? {}
    const mine = inConversation(allOutgoing.value)
      .filter(({ from }) => from === userCode)
      .map(message => ({ ...message, nick: nickName, avatar }))
    // A hidden notice may have shown the avatar for the messages below it.
    return mine.length || hideNotices.value
      ? withUnsent(visible.value, mine, olderState.value === 'none')
      : visible.value
  })
  const sentCount = ref(0)
  const state = ref<'loading' | 'ready' | 'failed'>('loading')
  const olderState = ref<'some' | 'loading' | 'failed' | 'none'>('some')
  let nextMessageId = ''
  let lastRequestId = 0

  async function getPage(before?: string) {
    // A request for older messages must not cancel one for the newest.
    const requestId = before === undefined ? ++lastRequestId : lastRequestId
    const { data } = await askClient(client =>
      client.getMessageList({ conversationID, nextReqMessageID: before }),
    )
    return requestId === lastRequestId ? data : undefined
  }

  const addMessages = (messages: ChatMessage[]) =>
    (loaded.value = withMessages(
      loaded.value,
      messages.map(message => (showsNothing(message) ? { ...message, isDeleted: true } : message)),
    ))

  /** Removes accepted messages from the unsent ones. A failed message may have arrived if only its response was lost. */
  function removeAccepted(list: ChatMessage[]) {
    for (const { ID, status } of allOutgoing.value) {
      const accepted = list.find(message => message.ID === ID)
      if (!accepted) continue
      removeOutgoing(accepted)
      if (status !== 'fail') continue
      // The response would have triggered these, but was lost.
      syncIMInfo(accepted)
      registerFile(accepted)
    }
  }
  const removeOutgoing = (message: ChatMessage) =>
    (allOutgoing.value = allOutgoing.value.filter(({ ID }) => ID !== message.ID))

  function addPage({ messageList, nextReqMessageID, reachedStart }: MessagePage) {
    removeAccepted(messageList)
    // Below a hidden notice, the first row would lose its time and avatar. It would shrink, and the list jump to its top.
    const [first] = rows.value
    if (first)
      setRowState({ isShowTime: first.isShowTime, startsRun: first.startsRun }, ({ ID }) => ID === first.ID)
    addMessages(messageList)
    nextMessageId = nextReqMessageID
    olderState.value = reachedStart ? 'none' : 'some'
  }

  async function load() {
    state.value = 'loading'
    try {
      const page = await getPage()
      if (!page) return
      addPage(page)
      // Shown alone, earlier messages got a time and an avatar that they may not need below the page.
      setRowState({ isShowTime: false, startsRun: false }, () => true)
      state.value = 'ready'
    } catch (error) {
      console.error('chat', conversationID, error)
      state.value = 'failed'
    }
    isOpening.value = false
  }

  async function loadOlder(insertSmoothly: (insert: () => void) => Promise<void>) {
    if (state.value !== 'ready' || olderState.value === 'loading' || olderState.value === 'none') return
    olderState.value = 'loading'
    const before = nextMessageId
    try {
      const page = await getPage(before)
      // Parses notices now, not in the frame that draws them.
      page?.messageList.forEach(showsNothing)
      // The newest page may have replaced the list in the meantime.
      if (page) await insertSmoothly(() => void (before === nextMessageId && addPage(page)))
      else olderState.value = 'some'
    } catch (error) {
      console.error('chat', conversationID, error)
      olderState.value = 'failed'
    }
  }

  const setRowState = (rowState: RowState, applies: (message: LoadedMessage) => boolean) =>
    (loaded.value = withRowState(loaded.value, rowState, applies))

  const inConversation = (list: ChatMessage[]) =>
    list.filter(message => message.conversationID === conversationID)

  /** New messages that are added to the list together, at most a few times a second. */
  let received: ChatMessage[] = []
  function addReceived() {
    addMessages(received)
    received = []
  }
  const addReceivedSoon = throttle(() => requestAnimationFrame(addReceived), 200)
  onChat(EVENT.MESSAGE_RECEIVED, ({ data }) => {
    received.push(...inConversation(data))
    if (received.length) addReceivedSoon()
  })
  function updateChanged({ data }: { data: ChatMessage[] }) {
    addReceived()
    loaded.value = withChanges(loaded.value, inConversation(data))
  }

  onChat(EVENT.MESSAGE_SENDING, ({ data }) => {
    if (inConversation(data).length) sentCount.value++
  })
  onChat(EVENT.MESSAGE_SENT, ({ data }) => {
    received.push(...inConversation(data))
    addReceived()
  })
  onChat(EVENT.MESSAGE_READ, ({ data }) => {
    addReceived()
    loaded.value = withRead(loaded.value, inConversation(data))
  })
  onChat(EVENT.MESSAGE_RECALLED, updateChanged)
  onChat(EVENT.MESSAGE_MODIFIED, updateChanged)
  onChat(EVENT.MESSAGE_DELETED, ({ data }) => {
    addReceived()
    setRowState({ isDeleted: true }, ({ ID }) => data.includes(ID))
  })

  /** The list before the client was replaced, until `refresh` succeeds. Later messages may come after a gap. */
  let listBeforeGap: LoadedMessage[] | undefined
  /**
   * Loads messages that arrived while no client was connected. If there is a gap, the newest page replaces the list.
   */
  async function refresh() {
    if (state.value !== 'ready') return
    addReceived()
    listBeforeGap ??= loaded.value
    const page = await getPage().catch(error => console.error('chat', conversationID, error))
    if (!page) return
    const { messageList } = page
    const hasGap = !messageList.some(message => listBeforeGap!.some(({ ID }) => ID === message.ID))
    listBeforeGap = undefined
    if (!hasGap) {
      loaded.value = withChanges(loaded.value, messageList)
      addMessages(messageList)
    } else {
      loaded.value = []
      addPage(page)
    }
  }
  onChat(EVENT.SDK_READY, refresh)
  onChat(EVENT.SDK_RELOAD, refresh)
  onChat(EVENT.NET_STATE_CHANGE, ({ data }) => {
    if (data.state !== 'connected') return
    if (state.value === 'failed') void load()
    else if (listBeforeGap) void refresh()
  })
  void load()

  return reactive({
    loaded,
    hideNotices,
    visible,
    rows,
    sentCount,
    state,
    olderState,
    load,
    loadOlder,
    setRowState,
    retry: (message: ChatMessage) => sendToChat({ ...message }).catch(showSendFailure),
    discard(message: ChatMessage) {
      removeOutgoing(message)
      deleteUnsentFile(message.ID)
    },
  })
}

export const isSelectable = (message: ChatMessage) =>
  message.status === 'success' &&
  !message.isRevoked &&
  message.type !== TYPES.GROUP_TIP &&
  !noticeKindOf(message)?.isUnselectable
