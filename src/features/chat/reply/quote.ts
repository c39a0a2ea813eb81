import { afterLast } from '@/app/files/fileNames'
import { jsonField } from '@/app/formatting/values'
import { TYPES, type ChatMessage, type MessageElement, type MessageType } from '@/chat/client/types'
import { nameInGroup } from '@/chat/memberNames'
import type { Quote } from '../input/chatDrafts'
import type { YunPanFile } from '../yunPan'

/** The record of a "reply" notice: the answer, and what it answers. */
export interface ReplyRecord extends QuotedPart {
  replyContent: string
  replyMsgID: string
  replyMsgUserName: string
}

/** What was quoted, by `msgType`: "text", "file" (films too), "second" (a voice) or the extension of a picture. */
interface QuotedPart {
  msgType?: string
  replyText?: string
  fileName?: string
  fileType?: string
  filePath?: string
  second?: number
}

const quotable: MessageType[] = [TYPES.TEXT, TYPES.IMAGE, TYPES.VIDEO, TYPES.FILE, TYPES.SOUND]
const quotableNotices = ['yunPan', 'reply']

/** What people wrote or sent can be answered, business notices can't. */
export const isQuotable = ({ type, payload }: ChatMessage) =>
  quotable.includes(type) ||
  (type === TYPES.CUSTOM && 'description' in payload && quotableNotices.includes(payload.description))

/** Of an answer only its own text is quoted, not what it answered. */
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

/** Some addresses begin with "//". */
export const withScheme = (address: string) => (address.startsWith('//') ? `https:${address}` : address)
export const isPictureType = (type = '') => /^(png|jpe?g|gif|webp)$/i.test(type)

/** What an answer keeps of the message that it quotes. */
export function quotedPart(quoted: MessageElement): QuotedPart {
  switch (quoted.type) {
    case TYPES.CUSTOM: {
      const { fileType, filePath, fileName } =
        jsonField<Partial<YunPanFile>>(quoted.payload.data, 'parse') ?? {}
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
