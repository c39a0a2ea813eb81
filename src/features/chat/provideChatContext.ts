import { computed, onScopeDispose, provide, reactive, ref, shallowRef, watch } from 'vue'
import { companyConversation } from '@/api/records/chat'
import { toPhoneClock } from '@/app/formatting/dates'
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
import { providePictures } from './chatFiles'

const typeOf = (id: string): ConversationType =>
  id.startsWith(TYPES.GROUP) ? TYPES.GROUP : id.startsWith(TYPES.C2C) ? TYPES.C2C : TYPES.SYSTEM

const maxLoadedMembers = 100

/**
 * Opens the conversation chosen in the chat store, or `conversationID` after a reload of the app, and keeps it up to
 * date. The back button returns to the group `backGroupID`.
 */
export function provideChatContext({
  conversationID: restoredId,
  backGroupID,
  options,
}: {
  conversationID?: string
  backGroupID?: string
  options: ChatScreenOptions
}) {
  const store = useChatStore()
  const page = usePage()
  const id = restoredId || store.chatId
  const type = typeOf(id)
  const isGroup = type === TYPES.GROUP
  const to = type === TYPES.SYSTEM ? id : id.slice(type.length)
  persistProps({ conversationID: id })

  const conversation = shallowRef<Conversation | undefined>(
    store.conversationList.find(({ conversationID }) => conversationID === id),
  )
  const members = shallowRef<GroupMember[]>([])
  const { pins, load: loadPins } = usePins(isGroup ? to : undefined)

  function updateStore() {
    if (!page?.shown.value) return
    store.setChatId(id)
    store.setConversation(conversation.value ?? {})
    store.setGroupUserList(members.value)
  }

  const isMember = ref(true)

  async function load() {
    const client = await chatClient()
    conversation.value = (await client.getConversation(id)).data.conversation
    updateStore()
    if (!isGroup) return
    members.value = (
      await client.getGroupMemberList({ groupID: to, count: maxLoadedMembers })
    ).data.memberList
    updateStore()
  }
  /** Keeps the previous data if the service doesn't answer. */
  const refresh = () =>
    load().then(
      () => (isMember.value = true),
      (error: ChatFailure) => {
        if (isGroup && error.code === CODE.NOT_ALLOWED) isMember.value = false
        else console.error('chat', id, error)
      },
    )

  // Until the newest page has loaded, unread messages may not be shown.
  const isVisible = () => page?.shown.value && isForeground() && messages.state === 'ready'
  async function markReadIfVisible() {
    if (isVisible()) await (await chatClient()).markRead(id)
  }
  const markRead = () => void markReadIfVisible().catch(error => console.error('chat', id, error))

  onShow(() => {
    updateStore()
    store.setShownID(id)
    void refresh()
    void loadPins()
    markRead()
  })
  onHide(() => store.setShownID(''))
  onScopeDispose(onForeground(markRead))
  // Requests that were made offline may have failed, so they are repeated.
  onChat('netStateChange', ({ data }) => {
    if (data.state !== 'connected' || !page?.shown.value) return
    void refresh()
    void loadPins()
    markRead()
  })
  onChat('messageReceived', ({ data }) => {
    const isGroupChange = (message: ChatMessage) =>
      message.type === TYPES.GROUP_TIP
        ? message.conversationID === id
        : message.type === 'SystemNotice' && isGroup && message.payload.groupProfile.groupID === to
    if (data.some(isGroupChange)) void refresh()
  })
  onBack(() => {
    if (backGroupID) store.setChatId(TYPES.GROUP + backGroupID)
    return false
  })

  const hasControlsFor = (kind?: ChatKind) =>
    !kind || (kind === (isGroup ? 'group' : 'person') && (options.onlyKind ?? kind) === kind)

  const messages = useMessages(id)
  watch([() => messages.state, () => messages.loaded.at(-1)?.ID], markRead)
  providePictures(() => messages.visible.filter(({ isRevoked }) => !isRevoked))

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
    tabCounts: {},
    newWorkOrder: undefined,
    today: useToday(toPhoneClock),
    messages,
    options,
    hasControlsFor,
    refresh,
  })
  provide(chatContextKey, chat)
  return chat
}
