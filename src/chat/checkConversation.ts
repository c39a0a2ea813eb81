import { openForAnswer } from '@/app/navigation/pageStack'
import type { ConversationType } from './client/types'

/** Whom a message goes to. */
export interface ConversationTarget {
  to: string
  conversationType: ConversationType
  GroupName?: string
}

/** Lets the user pick whom a message goes to; nothing when they go back. */
export const checkConversation = () =>
  openForAnswer<ConversationTarget>('/tui_packages/CheckConversation/CheckConversation', { expandType: 2 })
