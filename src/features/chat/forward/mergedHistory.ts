import { openPage } from '@/app/navigation/pageStack'
import { isPictureName, isVideoName } from '@/app/files/fileNames'
import {
  TYPES,
  type MergedHistoryPayload,
  type MergedMessage,
  type MessageElement,
} from '@/chat/client/types'
import { noticeLabel } from '../messages/notices'
import { chatFileOf } from '../chatFiles'

/** The messages of a merged history, or of the nested one to which the indexes in `path` lead. */
export function messagesAt(history: MergedHistoryPayload, path: readonly number[]): MergedMessage[] {
  const [step, ...rest] = path
  if (step === undefined) return history.messageList
  const element = history.messageList.at(step)?.messageBody.at(0)
  return element?.type === TYPES.MERGED ? messagesAt(element.payload, rest) : []
}

export interface OpenedHistory {
  currentList?: MergedHistoryPayload
  /** Indexes of the messages that lead from `currentList` to a history inside it. */
  stepNumberList?: number[]
}

export const openHistory = (history: OpenedHistory) =>
  openPage('/subPackages/TUI-Chat/forward-chat-history/index', { ...history })

function fileLabel(element: MessageElement) {
  const path = chatFileOf(element)?.filePath
  if (path === undefined) return ''
  return isPictureName(path) ? '[图片]' : isVideoName(path) ? '[视频]' : '[文件]'
}

/** Short text for a message inside a merged history. Empty for many kinds. */
export function shortText(element: MessageElement) {
  const { type, payload } = element
  if (type === TYPES.TEXT) return payload.text
  if (type === TYPES.MERGED) return '[聊天记录-转发]'
  if (type !== TYPES.CUSTOM) return ''
  return payload.description === 'yunPan' ? fileLabel(element) : noticeLabel(payload.description)
}
