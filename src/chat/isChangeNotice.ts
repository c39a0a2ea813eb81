import { administrator } from '@/api/records/chat'
import type { ChatMessage } from './client/types'
import { noticeKind } from './noticeKinds'

/** Whether a message says that something has gone on that concerns the user: lists and numbers are old then. */
export function isChangeNotice({ from, payload }: ChatMessage) {
  if (!('description' in payload)) return from === administrator
  const { news, isReminder } = noticeKind(payload.description) ?? {}
  return !!news && !isReminder
}
