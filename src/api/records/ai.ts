import type { Id } from './common'

export interface Agent {
  botId: string
  botName: string
  /** Empty before the user's first question. */
  conversationId: string
  description?: string
  coverUrl?: string
  /** Same as `botId`. */
  agentsTypeId?: string
}

export interface AiSummary {
  /** JSON text of `{ data }`: a list of `AnswerEvent`, newest first. */
  chatText: string
}

/** A record or file used for an answer. */
export interface RetrievedDocument {
  document_name: string
  content: string
  /** Kind of record, and its time in ms since the epoch (0 if it has none). */
  kind?: string
  at?: number
  /** When an earlier answer found it, in ms since the epoch. Not set if this answer did. */
  foundAt?: number
}

/** Part of a conversation with an assistant, from its stream or its history. */
export interface AnswerEvent {
  type: 'question' | 'answer' | (string & {})
  /** Answers are only shown if this is "text". Questions with a file have another type, and JSON text as `content`. */
  content_type: string
  content: string
  /** A question and its answer have the same id. */
  chat_id: string
  conversation_id: string
  /** In s since the epoch. Not set in a stream's partial answers, which contain the next piece of text. */
  created_at?: number
  itemRetriever?: RetrievedDocument[]
}

/** Request for a summary of a chat. `text` has the user's instructions. */
export interface SummaryForm {
  /** 1 today, 2 this week, 3 this month, 4 from `startTime` to `endTime`. */
  type: 1 | 2 | 3 | 4
  groupId: Id
  userCode: string
  startTime: string
  endTime: string
  text: string
}
