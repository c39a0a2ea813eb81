import type { Component } from 'vue'
import type { NoticeName } from '@/chat/noticeKinds'
import type { ChatClient, ChatMessage, MessageType } from '@/chat/client/types'
import type { Written } from './input/chatDrafts'
import type { InputTool, InputContext, Receiver } from './input/inputContext'
import type { ChatKind, ChatContext, TabKey } from './chatContext'

/** An icon in the title bar. */
export interface HeaderAction {
  name: string
  icon: Component
  /** Before or after the title, or at the right edge. */
  place: 'before' | 'after' | 'end'
  /** From left to right. */
  order?: number
  /** Belongs to one sort of conversation, and only to the pages that serve it. */
  for?: ChatKind
  shows?: (chat: ChatContext) => boolean
  run: (chat: ChatContext) => unknown
}

/** What a long press on a message offers. */
export interface MessageAction {
  key: string
  name: string
  /** From left to right. */
  order: number
  shows?: (message: ChatMessage, chat: ChatContext) => boolean
  run: (message: ChatMessage, chat: ChatContext) => unknown
}

/** What can be done with several messages at once: an entry of the bar that stands under them. */
export interface SelectionAction {
  name: string
  /** From left to right. */
  order: number
  shows?: () => boolean
  /** Gets them as they are shown, oldest first, and never none. `endChoosing` ends the choosing. */
  run: (messages: ChatMessage[], chat: ChatContext) => unknown
}

/** Makes something else of the text than a message. */
export interface TextAction {
  name: string
  /** From so many characters on. */
  minLength: number
  run: (input: InputContext) => unknown
}

/** Makes a message of its own kind of what was written, or nothing when it has no part in it. */
interface MessageBuilder {
  /** The first that makes a message holds. */
  order: number
  make: (written: Written, client: ChatClient, receiver: Receiver) => ChatMessage | undefined
  /** The service has accepted what was written, whichever form made the message. */
  sent?: (message: ChatMessage, chat: ChatContext) => unknown
}

/**
 * What a feature adds to the chat. Every file `<name>.chat.ts` under `features` exports one as `chat`
 * and is found by itself. Everything drawn here can ask `useOpenChat()` for its conversation.
 */
export interface ChatExtension {
  /** Draw a kind of message; they get `message` and `isMine`. */
  messages?: Partial<Record<MessageType, Component>>
  /**
   * Draw business notices by their kind, of which `noticeKinds` says the rest, from the record of the `data`, which they
   * get as `info`. `noticeCard` makes one of texts alone, which also knows `isMine` and, in a conversation, the
   * `message`. With `null` the chat leaves such notices out.
   */
  cards?: Partial<Record<NoticeName, Component | null>>
  actions?: MessageAction[]
  selectionActions?: SelectionAction[]
  headerActions?: HeaderAction[]
  /** Popups beside the chat, opened with `v-model:show`. A tab shows once it has one. */
  tabs?: Partial<Record<TabKey, Component>>
  /** Stand on every chat page, over the messages. */
  overlays?: Component[]
  tools?: InputTool[]
  textActions?: TextAction[]
  messageBuilders?: MessageBuilder[]
  /** Stand above the text while it is written. They can ask `useOpenInput()`. */
  inputParts?: Component[]
}

const extensions = Object.values(
  import.meta.glob<ChatExtension>('../**/*.chat.ts', { eager: true, import: 'chat' }),
)

/** Kinds come from other phones: a name that every object knows must find nothing. */
const merged = <Key extends 'messages' | 'cards' | 'tabs'>(key: Key) =>
  Object.assign(Object.create(null), ...extensions.map(extension => extension[key])) as NonNullable<
    ChatExtension[Key]
  >

export const messageViews = merged('messages')
export const cards: Partial<Record<string, Component | null>> = merged('cards')
export const tabPopups = merged('tabs')
export const overlays = extensions.flatMap(extension => extension.overlays ?? [])
export const messageActions = extensions
  .flatMap(extension => extension.actions ?? [])
  .sort((a, b) => a.order - b.order)
export const selectionActions = extensions
  .flatMap(extension => extension.selectionActions ?? [])
  .sort((a, b) => a.order - b.order)
export const headerActions = extensions
  .flatMap(extension => extension.headerActions ?? [])
  .sort((a, b) => (a.order ?? 0) - (b.order ?? 0))
export const tools = extensions.flatMap(extension => extension.tools ?? []).sort((a, b) => a.order - b.order)
export const textActions = extensions
  .flatMap(extension => extension.textActions ?? [])
  .sort((a, b) => a.minLength - b.minLength)
export const messageBuilders = extensions
  .flatMap(extension => extension.messageBuilders ?? [])
  .sort((a, b) => a.order - b.order)
export const inputParts = extensions.flatMap(extension => extension.inputParts ?? [])
