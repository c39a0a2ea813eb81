import type { Id } from './common'

/** An assistant that people chat with. */
export interface Agent {
  botId: string
  botName: string
  /** Empty until the user has talked to it. */
  conversationId: string
  description?: string
  coverUrl?: string
  /** Tells the cards of the store apart. */
  agentsTypeId?: string
}

/** What an assistant made of a chat. */
export interface AiSummary {
  /** JSON text of `{ data }`, its parts with the newest first. */
  chatText: string
}

/** A record that an answer rests on. */
export interface RetrievedDocument {
  document_name: string
  content: string
  /** What it is, and its time: milliseconds, 0 without one. */
  kind?: string
  at?: number
}

/** A part of a talk with an assistant, in its stream and in its history. */
export interface AnswerEvent {
  type: 'question' | 'answer' | (string & {})
  /** Only "text" is shown; a question with a file is another one, its `content` JSON text. */
  content_type: string
  content: string
  /** Of a question and its answer. */
  chat_id: string
  conversation_id: string
  /** Seconds. Only the whole answer has it; without it, `content` is the next piece. */
  created_at?: number
  itemRetriever?: RetrievedDocument[]
}

/** Of which days a chat is summed up. */
export interface SummaryForm {
  /** 1 today, 2 this week, 3 this month, 4 from `startTime` to `endTime`. */
  type: 1 | 2 | 3 | 4
  groupId: Id
  userCode: string
  startTime: string
  endTime: string
  text: string
}
