import { administrator } from '@/api/records/chat'
import type { ChatMessage } from './client/types'

/** Whether a message says that an approval, an audit or a work order has gone on: lists and numbers are old then. */
export const isWorkNews = ({ from, payload }: ChatMessage) =>
  'description' in payload ? /^(workOrder|approval)|Audit$/.test(payload.description) : from === administrator
