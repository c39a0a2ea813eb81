import { afterLast } from '@/app/files/fileNames'
import { jsonField } from '@/app/formatting/values'
import { TYPES, type ChatMessage, type MessageElement, type MessageType } from '@/chat/client/types'
import { nameInGroup } from '@/chat/memberNames'
import type { Quote } from '../input/chatDrafts'
import type { ChatFile } from '../chatFiles'

/** The `data` of a reply message: the reply's text and the quoted message. */
export interface ReplyRecord extends QuotedFields {
  replyContent: string
  replyMsgID: string
  replyMsgUserName: string
}

/**
 * The quoted message. `msgType` is "text", "file" (also for videos), "second" (voice) or the extension of a picture.
 */
interface QuotedFields {
  msgType?: string
  replyText?: string
  fileName?: string
  fileType?: string
  filePath?: string
  second?: number
}

const quotable: MessageType[] = [TYPES.TEXT, TYPES.IMAGE, TYPES.VIDEO, TYPES.FILE, TYPES.SOUND]
const quotableNotices = ['yunPan', 'reply']

/** Business notices and merged histories can't be quoted. */
export const isQuotable = ({ type, payload }: ChatMessage) =>
  quotable.includes(type) ||
  (type === TYPES.CUSTOM && 'description' in payload && quotableNotices.includes(payload.description))

/** If the message is a reply itself, only its own text is quoted. */
export function quoteOf(message: ChatMessage): Quote {
  const { ID: id } = message
  const name = nameInGroup(message)
  if (message.type === TYPES.CUSTOM && message.payload.description === 'reply') {
    const text = jsonField<ReplyRecord>(message.payload.data, 'parse')?.replyContent ?? ''
    return { id, name, type: TYPES.TEXT, payload: { text } }
  }
  const { type, payload } = message
  return { id, name, type, payload } as Quote
}

/** Some URLs begin with "//". */
export const withScheme = (address: string) => (address.startsWith('//') ? `https:${address}` : address)
export const isPictureType = (type = '') => /^(png|jpe?g|gif|webp)$/i.test(type)

/** The fields of a quoted message that the reply stores. */
export function toQuotedFields(quoted: MessageElement): QuotedFields {
  switch (quoted.type) {
    case TYPES.CUSTOM: {
      const { fileType, filePath, fileName } =
        jsonField<Partial<ChatFile>>(quoted.payload.data, 'parse') ?? {}
      return isPictureType(fileType)
        ? { fileType, filePath, fileName, msgType: fileType }
        : { fileType, filePath, msgType: 'file', fileName }
    }
    case TYPES.IMAGE: {
      const address = quoted.payload.imageInfoArray.at(0)?.url ?? ''
      const fileType = afterLast('.', address)
      return { fileName: afterLast('/', address), fileType, msgType: fileType, filePath: withScheme(address) }
    }
    case TYPES.FILE: {
      const { fileName, fileUrl = '' } = quoted.payload
      return { fileName, fileType: afterLast('.', fileUrl), msgType: 'file', filePath: fileUrl }
    }
    case TYPES.VIDEO: {
      const { videoUrl = '' } = quoted.payload
      const [fileName, fileType] = [afterLast('/', videoUrl), afterLast('.', videoUrl)]
      return { fileName, fileType, msgType: 'file', filePath: videoUrl }
    }
    case TYPES.SOUND:
      return { second: quoted.payload.second, msgType: 'second', filePath: quoted.payload.url }
    case TYPES.TEXT:
      return { replyText: quoted.payload.text, msgType: 'text' }
    default:
      return {}
  }
}
