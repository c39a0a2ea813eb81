import {
  computed,
  inject,
  onScopeDispose,
  provide,
  reactive,
  ref,
  shallowRef,
  watch,
  type InjectionKey,
} from 'vue'
import { keepForReload, onBack, onHide, onShow, usePage } from '@/app/pageStack'
import {
  CODE,
  TYPES,
  type ChatFailure,
  type ChatMessage,
  type Conversation,
  type ConversationType,
  type GroupMember,
} from '@/chat/client/types'
import { chatClient, onChat } from '@/chat/current'
import { isForeground, onForeground } from '@/platform/network'
import { useChatStore } from '@/stores/chat'
import { usePins } from './actions/pins'
import type { NewWork } from './beside/newWork'
import type { ChatScreenOptions, ChatSort } from './chatPages'
import { conversationTitle } from './conversationTitle'
import type { TabKey } from './extensions'
import { useMessages } from './messages/useMessages'
import { providePictures } from './yunPan'

/** The conversation of one chat page. It stays the page's own, whatever other pages open meanwhile. */
export type OpenChat = ReturnType<typeof openConversation>

const key: InjectionKey<OpenChat> = Symbol('chat')

/** The conversation of the chat page that the calling component stands on. */
export function useOpenChat() {
  const chat = inject(key)
  if (!chat) throw new Error('This belongs on a chat page')
  return chat
}

const typeOf = (id: string): ConversationType =>
  id.startsWith(TYPES.GROUP) ? TYPES.GROUP : id.startsWith(TYPES.C2C) ? TYPES.C2C : TYPES.SYSTEM

const membersShown = 100

/**
 * Takes the conversation that the store names (or, after a reload, the page's former one) and follows it:
 * its profile, members and title. `backGroupID` is the group to return to.
 */
export function openConversation({
  conversationID: kept,
  backGroupID,
  options,
}: {
  conversationID?: string
  backGroupID?: string
  options: ChatScreenOptions
}) {
  const store = useChatStore()
  const page = usePage()
  const id = kept || store.chatId
  const type = typeOf(id)
  const isGroup = type === TYPES.GROUP
  /** The receiver of messages: a user's or a group's id. */
  const to = type === TYPES.SYSTEM ? id : id.slice(type.length)
  keepForReload({ conversationID: id })

  const conversation = shallowRef<Conversation | undefined>(
    store.conversationList.find(({ conversationID }) => conversationID === id),
  )
  const members = shallowRef<GroupMember[]>([])
  const { pins, load: loadPins } = usePins(isGroup ? to : undefined)

  function share() {
    if (!page?.shown.value) return
    store.changeID(id)
    store.setConversation(conversation.value ?? {})
    store.setGroupUserList(members.value)
    store.setTopMsgList(pins.value)
  }
  watch(pins, share)

  /** A group can be left, dissolved, or known from elsewhere only. */
  const isMember = ref(true)

  async function load() {
    const client = await chatClient()
    conversation.value = (await client.getConversation(id)).data.conversation
    share()
    if (!isGroup) return
    members.value = (await client.getGroupMemberList({ groupID: to, count: membersShown })).data.memberList
    share()
  }
  /** What was known before stays when the service doesn't answer. */
  const refresh = () =>
    load().then(
      () => (isMember.value = true),
      (error: ChatFailure) => {
        if (isGroup && error.code === CODE.NOT_ALLOWED) isMember.value = false
        else console.error('chat', id, error)
      },
    )

  const isRead = () => page?.shown.value && isForeground()
  async function markRead() {
    if (isRead()) await (await chatClient()).markRead(id)
  }
  const read = () => void markRead().catch(error => console.error('chat', id, error))

  onShow(() => {
    share()
    store.setShownID(id)
    void refresh()
    void loadPins()
    read()
  })
  onHide(() => store.setShownID(''))
  onScopeDispose(onForeground(read))
  onChat('ready', () => {
    void refresh()
    read()
  })
  onChat('messageReceived', ({ data }) => {
    const concerns = (message: ChatMessage) =>
      message.type === TYPES.GROUP_TIP
        ? message.conversationID === id
        : message.type === 'SystemNotice' && isGroup && message.payload.groupProfile.groupID === to
    if (data.some(concerns)) void refresh()
  })
  onBack(() => {
    if (backGroupID) store.changeID(TYPES.GROUP + backGroupID)
    return false
  })

  /** Whether this page has the controls of one sort of conversation, and the conversation is of that sort. */
  const offers = (sort?: ChatSort) =>
    !sort || (sort === (isGroup ? 'group' : 'person') && (options.only ?? sort) === sort)

  const messages = useMessages(id)
  watch(() => messages.held.at(-1)?.ID, read)
  providePictures(() => messages.shown.filter(({ isRevoked }) => !isRevoked))

  const chat = reactive({
    id,
    type,
    isGroup,
    to,
    conversation,
    members,
    /** Pinned messages that the user has not confirmed. */
    pins,
    title: computed(() => conversationTitle(id, conversation.value) ?? (isMember.value ? undefined : '群聊')),
    /** The notices of the service and of the company can be read only. */
    isWritable: computed(() => type !== TYPES.SYSTEM && id !== 'C2Cadministrator' && isMember.value),
    isMember,
    /** Several messages are being chosen: what stands around the list makes room. */
    selecting: false,
    /** The numbers on the tabs. */
    counts: {} as Partial<Record<TabKey, number>>,
    /** What is just being made a work order. */
    newWork: undefined as NewWork | undefined,
    messages,
    options,
    offers,
    refresh,
  })
  provide(key, chat)
  return chat
}
