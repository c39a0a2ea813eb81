import { companyConversation } from '@/api/records/chat'
import { TYPES, type Conversation } from '@/chat/client/types'

export function conversationTitle(id: string, conversation?: Partial<Conversation>) {
  if (id === TYPES.SYSTEM) return '系统通知'
  if (id === companyConversation) return '通知消息'
  const { remark, userProfile, groupProfile } = conversation ?? {}
  if (id.startsWith(TYPES.GROUP)) return conversation && (groupProfile?.name || id.slice(TYPES.GROUP.length))
  return conversation && (remark || userProfile?.nick || id.slice(TYPES.C2C.length))
}
