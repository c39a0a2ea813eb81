import { inject, type InjectionKey } from 'vue'
import type { TopMsgRecord } from '@/api/records/chat'
import type { ChatMessage, Conversation, ConversationType, GroupMember } from '@/chat/client/types'
import type { NewWorkOrder } from '@/features/work-orders/form/newWorkOrder'
import type { LoadedMessage, RowState } from './messages/loadedMessages'

/** Groups and private chats have different controls. */
export type ChatKind = 'group' | 'person'

/** Differences between the chat pages. */
export interface ChatScreenOptions {
  /** Shows the button for AI summaries. */
  hasSummary?: boolean
  /** Shows the button "精简", which hides most business notices. */
  canHideNotices?: boolean
  /** Shows a line with the pinned messages. Without it, the newest one has a button if it is a file. */
  showPinnedLine?: boolean
  /** If set, the page has no controls for the other kind of conversation. */
  onlyKind?: ChatKind
}

/** `workOrder` (to-dos) and `flash` (quick notes) have a popup, but no tab. */
export type TabKey = 'topMsg' | 'newWorkOrder' | 'emphasis' | 'workOrder' | 'flash'

/** The messages of a conversation. Older ones are loaded on request. */
export interface ChatMessages {
  /** Messages that the service has accepted, oldest first. */
  readonly loaded: LoadedMessage[]
  hideNotices: boolean
  /** Loaded messages without deleted and hidden ones. */
  readonly visible: LoadedMessage[]
  /** Visible messages, and the user's own that are being sent or have failed. */
  readonly rows: LoadedMessage[]
  /** Increases with each message that the user sends. */
  readonly sentCount: number
  readonly state: 'loading' | 'ready' | 'failed'
  readonly olderState: 'some' | 'loading' | 'failed' | 'none'
  load: () => Promise<void>
  /** Loads older messages. `insertSmoothly` prepares the list, then calls `insert`. */
  loadOlder: (insertSmoothly: (insert: () => void) => Promise<void>) => Promise<void>
  /** Changes the display state of matching messages. */
  setRowState: (state: RowState, applies: (message: LoadedMessage) => boolean) => void
  retry: (message: ChatMessage) => void
  /** Removes a message that could not be sent. */
  discard: (message: ChatMessage) => void
}

/** The conversation of a chat page. Each open chat page has its own. */
export interface ChatContext {
  readonly id: string
  readonly type: ConversationType
  readonly isGroup: boolean
  /** Id of the user or group that receives the messages. */
  readonly to: string
  readonly conversation?: Conversation
  readonly members: GroupMember[]
  /** Pinned messages, except for those that the user has hidden by confirming them. */
  readonly pins: TopMsgRecord[]
  readonly title?: string
  /** False for the read-only notices of the chat service and the company, and if `isMember` is false. */
  readonly isWritable: boolean
  /** False if the user has left the group or never joined it, or if it no longer exists. */
  readonly isMember: boolean
  /** Whether messages are being selected. This hides the tabs and the input. */
  selecting: boolean
  tabCounts: Partial<Record<TabKey, number>>
  /** The work order that is being created from a message or text. */
  newWorkOrder?: NewWorkOrder
  /** Messages from before this day show their date. */
  readonly today: Date
  readonly messages: ChatMessages
  readonly options: ChatScreenOptions
  /** Whether the conversation is of this kind, and the page has the controls for it. */
  hasControlsFor: (kind?: ChatKind) => boolean
  refresh: () => Promise<unknown>
}

export const chatContextKey: InjectionKey<ChatContext> = Symbol('chat')

export function useChatContext() {
  const chat = inject(chatContextKey)
  if (!chat) throw new Error('This belongs on a chat page')
  return chat
}
