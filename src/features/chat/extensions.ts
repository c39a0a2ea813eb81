import type { Component } from 'vue'
import type { NoticeName } from '@/chat/noticeKinds'
import type { ChatClient, ChatMessage, MessageType } from '@/chat/client/types'
import type { ComposedText } from './input/chatDrafts'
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
  /** If set, the icon is only shown in this kind of conversation. */
  for?: ChatKind
  shows?: (chat: ChatContext) => boolean
  run: (chat: ChatContext) => unknown
}

/** Shown after a long press on a message. */
export interface MessageAction {
  key: string
  name: string
  order: number
  shows?: (message: ChatMessage, chat: ChatContext) => boolean
  run: (message: ChatMessage, chat: ChatContext) => unknown
}

/** Shown below the messages while several are being selected. */
export interface SelectionAction {
  name: string
  order: number
  shows?: () => boolean
  /** Receives at least one message, oldest first. They stay selected until `endSelecting` is called. */
  run: (messages: ChatMessage[], chat: ChatContext) => unknown
}

/** A button above the input that uses the text for something other than a message. */
export interface TextAction {
  name: string
  /** The button is only shown if the text has at least this many characters. */
  minLength: number
  run: (input: InputContext) => unknown
}

/** Builds a special message from the typed text, such as a reply to another message. */
interface MessageBuilder {
  /** The builder with the lowest number that returns a message is used. */
  order: number
  build: (written: ComposedText, client: ChatClient, receiver: Receiver) => ChatMessage | undefined
  /** Called for each accepted text, also if another builder has created its message. */
  onSent?: (message: ChatMessage, chat: ChatContext) => unknown
}

/**
 * Everything that a feature adds to the chat. Each file `<name>.chat.ts` under `features` exports an extension as
 * `chat` and is found automatically. Its components can call `useChatContext()`.
 */
export interface ChatExtension {
  /** Components for kinds of messages, with the props `message` and `isMine`. */
  messages?: Partial<Record<MessageType, Component>>
  /**
   * Components for kinds of business notices (see `noticeKinds`). `info` is the record in the notice's `data`. Cards
   * made by `noticeCard` also get `isMine` and, in a conversation, `message`. `null` hides the kind.
   */
  cards?: Partial<Record<NoticeName, Component | null>>
  actions?: MessageAction[]
  selectionActions?: SelectionAction[]
  headerActions?: HeaderAction[]
  /** Popups, opened with `v-model:show`. Tabs without a popup are hidden. */
  tabs?: Partial<Record<TabKey, Component>>
  /** Shown on all chat pages, over the messages. */
  overlays?: Component[]
  tools?: InputTool[]
  textActions?: TextAction[]
  messageBuilders?: MessageBuilder[]
  /** Shown above the text input. They can call `useInputContext()`. */
  inputParts?: Component[]
}

const extensions = Object.values(
  import.meta.glob<ChatExtension>('../**/*.chat.ts', { eager: true, import: 'chat' }),
)

/** The keys to look up come from other phones. Without a prototype, "constructor" finds nothing. */
const mergeByKey = <Key extends 'messages' | 'cards' | 'tabs'>(key: Key) =>
  Object.assign(Object.create(null), ...extensions.map(extension => extension[key])) as NonNullable<
    ChatExtension[Key]
  >

export const messageViews = mergeByKey('messages')
export const cards: Partial<Record<string, Component | null>> = mergeByKey('cards')
export const tabPopups = mergeByKey('tabs')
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
