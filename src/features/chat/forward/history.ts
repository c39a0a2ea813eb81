import { openPage } from '@/app/navigation/pageStack'
import { isPictureName, isVideoName } from '@/app/files/fileNames'
import {
  TYPES,
  type MergedHistoryPayload,
  type MergedMessage,
  type MessageElement,
} from '@/chat/client/types'
import { noticeLabel } from '../messages/notices'
import { yunPanFile } from '../yunPan'

/** The messages of one level of a merged history: `path` says which message to go into on each level. */
export function levelOf(history: MergedHistoryPayload, path: readonly number[]): MergedMessage[] {
  const [step, ...rest] = path
  if (step === undefined) return history.messageList
  const element = history.messageList.at(step)?.messageBody.at(0)
  return element?.type === TYPES.MERGED ? levelOf(element.payload, rest) : []
}

export interface OpenedHistory {
  currentList?: MergedHistoryPayload
  /** The way into the histories inside it. */
  stepNumberList?: number[]
}

/** Opens a merged history, or one inside it. */
export const openHistory = (history: OpenedHistory) =>
  openPage('/subPackages/TUI-Chat/forward-chat-history/index', { ...history })

function fileLabel(element: MessageElement) {
  const path = yunPanFile(element)?.filePath
  if (path === undefined) return ''
  return isPictureName(path) ? '[图片]' : isVideoName(path) ? '[视频]' : '[文件]'
}

/** A message inside a merged history in a few words. Many kinds have none. */
export function shortForm(element: MessageElement) {
  const { type, payload } = element
  if (type === TYPES.TEXT) return payload.text
  if (type === TYPES.MERGED) return '[聊天记录-转发]'
  if (type !== TYPES.CUSTOM) return ''
  return payload.description === 'yunPan' ? fileLabel(element) : noticeLabel(payload.description)
}
