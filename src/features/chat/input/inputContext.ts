import { inject, type Component, type InjectionKey } from 'vue'
import type { ChatClient, ChatMessage, ConversationType } from '@/chat/client/types'
import type { Recording } from '@/platform/recorder'
import type { ChatContext } from '../chatContext'
import type { Mention, Quote } from './chatDrafts'

/** Where a message goes. */
export interface Receiver {
  to: string
  conversationType: ConversationType
}

/** An entry of the panel under the message input. What it makes goes out through `input.deliver`. */
export interface InputTool {
  name: string
  icon: Component
  order: number
  shows?: (chat: ChatContext) => boolean
  run: (input: InputContext) => unknown
}

/** The message input of one chat page, as its tools see it. */
export interface InputContext {
  readonly chat: ChatContext
  text: string
  quote?: Quote
  mentions: Mention[]
  /** Set to a place in the text, it brings the cursor there, and the keyboard. */
  inputCursor?: number
  /** What the panel under the bar offers here. */
  readonly tools: readonly InputTool[]
  /** Sends what was written. What was refused before and stands unchanged goes again as the message it was. */
  send: () => void
  sendVoice: (recording: Recording) => Promise<ChatMessage | undefined>
  /**
   * Sends what a tool makes, and gives the message once the service has it. The user is told of a refusal,
   * unless someone else has signed in meanwhile. Then the message waits in the list for another try, or is
   * taken back by who can.
   */
  deliver: (
    make: (client: ChatClient, receiver: Receiver) => ChatMessage,
    takeBack?: () => void,
  ) => Promise<ChatMessage | undefined>
  /** Takes the last character away, as the keyboard would. */
  erase: () => void
}

export const inputContextKey: InjectionKey<InputContext> = Symbol('input')

/** The input that the calling component stands in. */
export function useInputContext() {
  const input = inject(inputContextKey)
  if (!input) throw new Error('This belongs into the message input')
  return input
}
