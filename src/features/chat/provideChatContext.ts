import { computed, onScopeDispose, provide, reactive, ref, shallowRef, watch } from 'vue'
import { companyConversation } from '@/api/records/chat'
import { persistProps, onBack, onHide, onShow, usePage } from '@/app/navigation/pageStack'
import { useToday } from '@/app/useToday'
import {
  CODE,
  TYPES,
  type ChatFailure,
  type ChatMessage,
  type Conversation,
  type ConversationType,
  type GroupMember,
} from '@/chat/client/types'
import { chatClient, onChat } from '@/chat/currentClient'
import { isForeground, onForeground } from '@/platform/network'
import { useChatStore } from '@/stores/chat'
import { usePins } from './pins/pins'
import { conversationTitle } from './conversationTitle'
import { useMessages } from './messages/useMessages'
import { chatContextKey, type ChatScreenOptions, type ChatKind, type ChatContext } from './chatContext'
import { providePictures } from './yunPan'

const typeOf = (id: string): ConversationType =>
  id.startsWith(TYPES.GROUP) ? TYPES.GROUP : id.startsWith(TYPES.C2C) ? TYPES.C2C : TYPES.SYSTEM

const membersShown = 100

/**
 * Takes the conversation that the store names (or, after a reload, the page's former one) and follows it:
 * its profile, members and title. `backGroupID` is the group to return to.
 */
export function provideChatContext({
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
  const to = type === TYPES.SYSTEM ? id : id.slice(type.length)
  persistProps({ conversationID: id })

  const conversation = shallowRef<Conversation | undefined>(
    store.conversationList.find(({ conversationID }) => conversationID === id),
  )
  const members = shallowRef<GroupMember[]>([])
  const { pins, load: loadPins } = usePins(isGroup ? to : undefined)

  function share() {
    if (!page?.shown.value) return
    store.setChatId(id)
    store.setConversation(conversation.value ?? {})
    store.setGroupUserList(members.value)
  }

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
  // What was asked without a line has failed by now, or will.
  onChat('netStateChange', ({ data }) => {
    if (data.state !== 'connected' || !page?.shown.value) return
    void refresh()
    void loadPins()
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
    if (backGroupID) store.setChatId(TYPES.GROUP + backGroupID)
    return false
  })

  const offers = (sort?: ChatKind) =>
    !sort || (sort === (isGroup ? 'group' : 'person') && (options.only ?? sort) === sort)

  const messages = useMessages(id)
  watch(() => messages.held.at(-1)?.ID, read)
  providePictures(() => messages.shown.filter(({ isRevoked }) => !isRevoked))

  const chat: ChatContext = reactive({
    id,
    type,
    isGroup,
    to,
    conversation,
    members,
    pins,
    title: computed(() => conversationTitle(id, conversation.value) ?? (isMember.value ? undefined : '群聊')),
    isWritable: computed(() => type !== TYPES.SYSTEM && id !== companyConversation && isMember.value),
    isMember,
    selecting: false,
    counts: {},
    newWork: undefined,
    today: useToday(),
    messages,
    options,
    offers,
    refresh,
  })
  provide(chatContextKey, chat)
  return chat
}
