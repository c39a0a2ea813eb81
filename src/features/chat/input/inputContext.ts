import { inject, type Component, type InjectionKey } from 'vue'
import type { ChatClient, ChatMessage, ConversationType } from '@/chat/client/types'
import type { Recording } from '@/platform/recorder'
import type { ChatContext } from '../chatContext'
import type { Mention, Quote } from './chatDrafts'

export interface Receiver {
  to: string
  conversationType: ConversationType
}

/** An entry of the panel below the input. */
export interface InputTool {
  name: string
  icon: Component
  order: number
  shows?: (chat: ChatContext) => boolean
  run: (input: InputContext) => unknown
}

/** The message input of a chat page. */
export interface InputContext {
  readonly chat: ChatContext
  text: string
  quote?: Quote
  mentions: Mention[]
  /** Setting this to an index in the text moves the cursor there and opens the keyboard. */
  cursorToSet?: number
  readonly tools: readonly InputTool[]
  /** Sends the text. Failed texts that the user has not changed are resent as the same messages. */
  send: () => void
  sendVoice: (recording: Recording) => Promise<ChatMessage | undefined>
  /**
   * Sends a message and returns it once the service has accepted it. If that fails, the user sees a toast and
   * `onRefused` is called, unless somebody else has signed in. Without `onRefused`, the message stays in the list for
   * a retry.
   */
  sendMessage: (
    make: (client: ChatClient, receiver: Receiver) => ChatMessage,
    onRefused?: () => void,
  ) => Promise<ChatMessage | undefined>
  deleteLastCharacter: () => void
}

export const inputContextKey: InjectionKey<InputContext> = Symbol('input')

export function useInputContext() {
  const input = inject(inputContextKey)
  if (!input) throw new Error('This belongs into the message input')
  return input
}
