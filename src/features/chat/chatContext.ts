import { inject, type InjectionKey } from 'vue'
import type { TopMsgRecord } from '@/api/records/chat'
import type { ChatMessage, Conversation, ConversationType, GroupMember } from '@/chat/client/types'
import type { NewWorkOrder } from '@/features/work-orders/form/newWorkOrder'
import type { HeldMessage, ListMarks } from './messages/heldMessages'

/** Some controls belong to groups, others to a conversation of two. */
export type ChatKind = 'group' | 'person'

/** In what the chat pages differ. */
export interface ChatScreenOptions {
  /** Offers the summary that the AI writes of the conversation. */
  summary?: boolean
  /** Has the button "精简", which leaves the business notices out. */
  reducible?: boolean
  /** Pinned messages stand in a line under the tabs, not behind a floating button. */
  pinnedLine?: boolean
  /** Has the controls of one sort of conversation only. */
  only?: ChatKind
}

/** To-dos and flash notes have no tab: they open by their key alone. */
export type TabKey = 'topMsg' | 'newWorkOrder' | 'emphasis' | 'workOrder' | 'flash'

/** The messages of one conversation: the newest page, older ones when asked for, and whatever happens to them. */
export interface Messages {
  /** Accepted by the service, oldest first. */
  readonly held: HeldMessage[]
  /** Only what people wrote is shown. */
  isReduceMsg: boolean
  /** Those of the held that stand in the list. */
  readonly shown: HeldMessage[]
  /** What the list shows: also the user's own that are on their way or were refused. */
  readonly rows: HeldMessage[]
  /** Rises with each message that the user sends. */
  readonly sent: number
  readonly state: 'loading' | 'ready' | 'failed'
  readonly older: 'some' | 'loading' | 'failed' | 'none'
  load: () => Promise<void>
  /** Fetches the page before the first message. `show` makes room while it is taken in. */
  loadOlder: (show: (takeIn: () => void) => Promise<void>) => Promise<void>
  /** Sets the list's own marks of some messages. */
  setMarks: (marks: ListMarks, applies: (message: HeldMessage) => boolean) => void
  retry: (message: ChatMessage) => void
  /** A refused message is not wanted any more. */
  giveUp: (message: ChatMessage) => void
}

/** The conversation of one chat page. It stays the page's own, whatever other pages open meanwhile. */
export interface ChatContext {
  readonly id: string
  readonly type: ConversationType
  readonly isGroup: boolean
  /** The receiver of messages: a user's or a group's id. */
  readonly to: string
  readonly conversation?: Conversation
  readonly members: GroupMember[]
  /** Pinned messages that the user has not confirmed. */
  readonly pins: TopMsgRecord[]
  readonly title?: string
  /** The notices of the service and of the company can be read only. */
  readonly isWritable: boolean
  /** A group can be left, dissolved, or known from elsewhere only. */
  readonly isMember: boolean
  /** Several messages are being chosen: what stands around the list makes room. */
  selecting: boolean
  /** The numbers on the tabs. */
  counts: Partial<Record<TabKey, number>>
  /** What is just being made a work order. */
  newWorkOrder?: NewWorkOrder
  /** Messages of an earlier day say which. */
  readonly today: Date
  readonly messages: Messages
  readonly options: ChatScreenOptions
  /** Whether this page has the controls of one sort of conversation, and the conversation is of that sort. */
  offers: (sort?: ChatKind) => boolean
  refresh: () => Promise<unknown>
}

export const chatContextKey: InjectionKey<ChatContext> = Symbol('chat')

/** The conversation of the chat page that the calling component stands on. */
export function useChatContext() {
  const chat = inject(chatContextKey)
  if (!chat) throw new Error('This belongs on a chat page')
  return chat
}
