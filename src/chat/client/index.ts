import { companyChat } from './companyChat'
import type { ChatService } from './types'

export * from './types'
export { groupTipText } from './messages'

/** The one place that says which chat service the app uses. */
export const chatService: ChatService = companyChat()
