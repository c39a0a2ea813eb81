import type { AnswerEvent, RetrievedDocument } from '@/api/records/ai'
import { decodeSafely, jsonField } from '@/app/formatting/values'

export const newQuestion = () => ({
  /** Extension of the file. */
  type: '',
  url: '',
  name: '',
  aiFileId: '',
  question: '',
})
export type Question = ReturnType<typeof newQuestion>

/** A question by the user, or an answer as markdown. */
export type AiChatEntry =
  | {
      self: true
      content: Partial<Question> & { question: string }
      /** Id of the answer, by which it can be stopped. */
      chatId?: string
    }
  | { self: false; content: string; itemRetriever?: RetrievedDocument[] }

type AskedQuestion = (AiChatEntry & { self: true })['content']

/** Adds a question, unless it repeats the last entry. */
export function withQuestion(entries: AiChatEntry[], content: AskedQuestion): AiChatEntry[] {
  const last = entries.at(-1)
  const isRepeated =
    last?.self && last.content.question === content.question && last.content.url === content.url
  return isRepeated ? entries : [...entries, { self: true, content }]
}

/** Documents that can be attached to a question. Pictures are also allowed. */
export const documentTypes = 'docx,xlsx,pdf,doc,DOCX,DOC,XLSX,xls,XLS,PDF,txt'

const pictureTypes = ['jpg', 'png', 'jpeg', 'bmp', 'webp']
export const isPicture = (type = '') => pictureTypes.includes(type.toLowerCase())

const lastPart = (address: string) => address.slice(address.lastIndexOf('/') + 1)

/** A question with a file is stored as a list of both. */
function questionOf({ content_type, content }: AnswerEvent): AskedQuestion {
  if (content_type === 'text') return { question: content }
  const parts = jsonField<{ text?: string; file_url?: string }[]>(content, 'parse') ?? []
  const question = parts.find(({ text }) => text)?.text ?? ''
  const url = parts.find(({ file_url }) => file_url)?.file_url
  if (!url) return { question }
  const name = decodeSafely(lastPart(url))
  return { question, url, name, type: name.slice(name.lastIndexOf('.') + 1) }
}

/** Returns the entries of a stored conversation, oldest first. Parts of an answer are joined. */
export function entriesOf(text: string | undefined): AiChatEntry[] {
  const events = (jsonField<{ data?: AnswerEvent[] }>(text ?? '', 'parse')?.data ?? []).toReversed()
  const joined: AnswerEvent[] = []
  for (const event of events) {
    const last = joined.at(-1)
    const isPart =
      last &&
      event.chat_id &&
      last.chat_id === event.chat_id &&
      last.type === event.type &&
      last.content_type === 'text'
    if (isPart) joined[joined.length - 1] = { ...last, content: `${last.content}, ${event.content}` }
    else joined.push(event)
  }
  return joined.flatMap((event): AiChatEntry[] => {
    if (event.type === 'question') return [{ self: true, content: questionOf(event), chatId: event.chat_id }]
    if (event.type !== 'answer' || event.content_type !== 'text') return []
    const { content, itemRetriever } = event
    return [{ self: false, content: content || '系统开了个小差，请您重新再问~', itemRetriever }]
  })
}
