import { administrator } from '@/api/records/chat'
import type { ChatMessage } from './client/types'
import { noticeKind } from './noticeKinds'

/** Whether a message reports changed data that concerns the user, so that lists and counts are outdated. */
export function isChangeNotice({ from, payload }: ChatMessage) {
  if (!('description' in payload)) return from === administrator
  const { companyPushText, isReminder } = noticeKind(payload.description) ?? {}
  return !!companyPushText && !isReminder
}
