import type { Component } from 'vue'
import type { ChatClient, ChatMessage, MessageType } from '@/chat/client/types'
import type { OpenInput } from './input/openInput'
import type { OpenChat } from './openChat'

/** An icon in the title bar. */
export interface HeaderAction {
  name: string
  icon: Component
  /** Beside the title, or at the right edge. */
  place: 'title' | 'end'
  /** From left to right. */
  order?: number
  shows: (chat: OpenChat) => boolean
  run: (chat: OpenChat) => unknown
}

/** What a long press on a message offers. */
export interface MessageAction {
  key: string
  name: string
  /** From left to right. */
  order: number
  shows?: (message: ChatMessage, chat: OpenChat) => boolean
  run: (message: ChatMessage, chat: OpenChat) => unknown
}

/** An entry of the panel under the message input. */
export interface InputTool {
  name: string
  icon: Component
  order: number
  run: (input: OpenInput) => unknown
}

/** Makes something else of the text than a message. */
export interface TextAction {
  name: string
  /** From so many characters on. */
  from: number
  run: (input: OpenInput) => unknown
}

/** Makes a message of its own kind of the text, or nothing when it has no part in it. */
export type TextForm = (text: string, input: OpenInput, client: ChatClient) => ChatMessage | undefined

export type TabKey = 'topMsg' | 'newWorkOrder' | 'emphasis'

/**
 * What a feature adds to the chat. Every file `<name>.chat.ts` under `features` exports one as `chat`
 * and is found by itself. Everything drawn here can ask `useOpenChat()` for its conversation.
 */
export interface ChatExtension {
  /** Draw a kind of message; they get `message` and `isMine`. */
  messages?: Partial<Record<MessageType, Component>>
  /** Draw the business notices of a kind (`description`); they get `message`, `isMine` and the parsed `info`. */
  cards?: Record<string, Component>
  actions?: MessageAction[]
  /** Stands under the list while several messages are chosen. */
  selectionBar?: Component
  header?: HeaderAction[]
  /** Popups beside the chat, opened with `v-model:show`. A tab shows once it has one. */
  tabs?: Partial<Record<TabKey, Component>>
  /** Stand on every chat page, over the messages. */
  layers?: Component[]
  tools?: InputTool[]
  textActions?: TextAction[]
  /** The first that makes a message of the text holds. */
  textForms?: TextForm[]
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
export const cards = merged('cards')
export const tabPopups = merged('tabs')
export const selectionBar = extensions.find(extension => extension.selectionBar)?.selectionBar
export const layers = extensions.flatMap(extension => extension.layers ?? [])
export const messageActions = extensions
  .flatMap(extension => extension.actions ?? [])
  .sort((a, b) => a.order - b.order)
export const headerActions = extensions
  .flatMap(extension => extension.header ?? [])
  .sort((a, b) => (a.order ?? 0) - (b.order ?? 0))
export const tools = extensions.flatMap(extension => extension.tools ?? []).sort((a, b) => a.order - b.order)
export const textActions = extensions
  .flatMap(extension => extension.textActions ?? [])
  .sort((a, b) => a.from - b.from)
export const textForms = extensions.flatMap(extension => extension.textForms ?? [])
export const inputParts = extensions.flatMap(extension => extension.inputParts ?? [])
