import { fileJson } from '@/app/values'
import { TYPES, type ChatMessage } from '@/chat/client/types'

/** A file in a chat: the record in the `data` of a "yunPan" message. */
export interface YunPanFile {
  fileName: string
  /** A complete address. */
  filePath: string
  /** Bytes. */
  fileSize?: number
  fileType: string
  /** Its place in the cloud drive; empty for pictures, and until it has one. */
  fileId: string
}

/** The file that a message carries, if it does. */
export const yunPanFile = (message: ChatMessage) =>
  (message.type === TYPES.CUSTOM &&
    message.payload.description === 'yunPan' &&
    fileJson<YunPanFile>(message.payload.data, 'parse')) ||
  undefined
