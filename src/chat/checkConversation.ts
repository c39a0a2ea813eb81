import { openForAnswer } from '@/app/navigation/pageStack'
import type { ConversationType } from './client/types'

export interface ConversationTarget {
  to: string
  conversationType: ConversationType
  GroupName?: string
}

/** Lets the user choose the receiver of a message. Returns undefined if they go back. */
export const checkConversation = () =>
  openForAnswer<ConversationTarget>('/tui_packages/CheckConversation/CheckConversation', { expandType: 2 })
