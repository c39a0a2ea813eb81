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
  withMarks,
  withMessages,
  withRead,
  withUnsent,
  type HeldMessage,
  type ListMarks,
} from './heldMessages'
import type { Messages } from '../chatContext'
import { noticeKindOf, showsNothing } from './notices'
import { useOutgoing } from './outgoing'

export function useMessages(conversationID: string): Messages {
  const held = shallowRef<HeldMessage[]>([])
  const allOutgoing = useOutgoing()
  const isReduceMsg = ref(false)
  const shown = computed(() =>
    held.value.filter(
      message => !message.isDeleted && !(isReduceMsg.value && noticeKindOf(message)?.isReduced),
    ),
  )
  const rows = computed(() => {
    const { userCode, nickName = '', avatar = '' } = useSignedIn().user ?? {}
    const mine = here(allOutgoing.value)
      .filter(({ from }) => from === userCode)
      .map(message => ({ ...message, nick: nickName, avatar }))
    return mine.length ? withUnsent(shown.value, mine, older.value === 'none') : shown.value
  })
  const sent = ref(0)
  const state = ref<'loading' | 'ready' | 'failed'>('loading')
  const older = ref<'some' | 'loading' | 'failed' | 'none'>('some')
  let next = ''
  let asked = 0

  async function getPage(before?: string) {
    const mine = ++asked
    const { data } = await askClient(client =>
      client.getMessageList({ conversationID, nextReqMessageID: before }),
    )
    return mine === asked ? data : undefined
  }

  const take = (messages: ChatMessage[]) =>
    (held.value = withMessages(
      held.value,
      messages.map(message => (showsNothing(message) ? { ...message, isDeleted: true } : message)),
    ))

  /** The service may have what was refused: its answer was lost, or the app has ended before it came. */
  function leaveAccepted(list: ChatMessage[]) {
    for (const { ID, status } of allOutgoing.value) {
      const accepted = list.find(message => message.ID === ID)
      if (!accepted) continue
      leave(accepted)
      if (status !== 'fail') continue
      // Nobody waits for the answer any more, after which the company server learns of a message and its file.
      syncIMInfo(accepted)
      registerFile(accepted)
    }
  }
  const leave = (message: ChatMessage) =>
    (allOutgoing.value = allOutgoing.value.filter(({ ID }) => ID !== message.ID))

  function takeIn({ messageList, nextReqMessageID, reachedStart }: MessagePage) {
    leaveAccepted(messageList)
    take(messageList)
    next = nextReqMessageID
    older.value = reachedStart ? 'none' : 'some'
  }

  async function load() {
    state.value = 'loading'
    try {
      const page = await getPage()
      if (!page) return
      takeIn(page)
      state.value = 'ready'
    } catch (error) {
      console.error('chat', conversationID, error)
      state.value = 'failed'
    }
  }

  async function loadOlder(show: (takeIn: () => void) => Promise<void>) {
    if (state.value !== 'ready' || older.value === 'loading' || older.value === 'none') return
    older.value = 'loading'
    try {
      const page = await getPage(next)
      // Notices are read now, not in the frame that draws them.
      page?.messageList.forEach(showsNothing)
      if (page) await show(() => takeIn(page))
      else older.value = 'some'
    } catch (error) {
      console.error('chat', conversationID, error)
      older.value = 'failed'
    }
  }

  const setMarks = (marks: ListMarks, applies: (message: HeldMessage) => boolean) =>
    (held.value = withMarks(held.value, marks, applies))

  const here = (list: ChatMessage[]) => list.filter(message => message.conversationID === conversationID)

  /** However fast messages come, the list takes them in a few times a second. */
  let arrived: ChatMessage[] = []
  function takeInArrived() {
    take(arrived)
    arrived = []
  }
  const takeInSoon = throttle(() => requestAnimationFrame(takeInArrived), 200)
  onChat(EVENT.MESSAGE_RECEIVED, ({ data }) => {
    arrived.push(...here(data))
    if (arrived.length) takeInSoon()
  })
  function change({ data }: { data: ChatMessage[] }) {
    takeInArrived()
    held.value = withChanges(held.value, here(data))
  }

  onChat(EVENT.MESSAGE_SENDING, ({ data }) => {
    if (here(data).length) sent.value++
  })
  onChat(EVENT.MESSAGE_SENT, ({ data }) => {
    arrived.push(...here(data))
    takeInArrived()
  })
  onChat(EVENT.MESSAGE_READ, ({ data }) => {
    takeInArrived()
    held.value = withRead(held.value, here(data))
  })
  onChat(EVENT.MESSAGE_RECALLED, change)
  onChat(EVENT.MESSAGE_MODIFIED, change)
  onChat(EVENT.MESSAGE_DELETED, ({ data }) => {
    takeInArrived()
    setMarks({ isDeleted: true }, ({ ID }) => data.includes(ID))
  })

  /** What was said while no client listened: the newest page takes the place of a list that it does not join. */
  async function renew() {
    if (state.value === 'loading') return
    const page = await getPage().catch(error => console.error('chat', conversationID, error))
    if (!page) return
    const { messageList } = page
    if (messageList.some(message => held.value.some(({ ID }) => ID === message.ID))) {
      held.value = withChanges(held.value, messageList)
      take(messageList)
    } else {
      held.value = []
      takeIn(page)
    }
    state.value = 'ready'
  }
  onChat(EVENT.SDK_READY, renew)
  onChat(EVENT.SDK_RELOAD, renew)
  onChat(EVENT.NET_STATE_CHANGE, ({ data }) => {
    if (data.state === 'connected' && state.value === 'failed') void load()
  })
  void load()

  return reactive({
    held,
    isReduceMsg,
    shown,
    rows,
    sent,
    state,
    older,
    load,
    loadOlder,
    setMarks,
    retry: (message: ChatMessage) => sendToChat({ ...message }).catch(showSendFailure),
    giveUp(message: ChatMessage) {
      leave(message)
      deleteUnsentFile(message.ID)
    },
  })
}

/** Can be ticked while several messages are chosen. */
export const isSelectable = (message: ChatMessage) =>
  message.status === 'success' &&
  !message.isRevoked &&
  message.type !== TYPES.GROUP_TIP &&
  !noticeKindOf(message)?.isFixed
