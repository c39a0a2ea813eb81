import type { AiSummary } from '../../src/api/records/ai'
import type { Page } from '../../src/api/records/common'
import type { SessionUser } from '../../src/api/records/session'
import { yieldIfNeeded } from '../../src/app/timing'
import { Refused } from '../http/responses'
import type { MessageRow } from '../chat/database'
import { messageText } from '../chat/historyEntries'
import { Records } from '../storage/records'
import type { Services } from '../services'
import type { Line } from './summary'
import { PendingQuestions } from './pendingQuestions'

interface SummaryRequest {
  /** The conversation's id on the user's phone. */
  conversation: string
  wish: string
}
interface Summary extends SummaryRequest {
  text: string
}

/** Summaries of chats, which only the user who asked can see. */
export class Summaries {
  private readonly records
  /** `owner` is a `userId`. */
  readonly pendingQuestions = new PendingQuestions<SummaryRequest & { owner: string }>()

  constructor(private readonly services: Pick<Services, 'db' | 'now' | 'chat'>) {
    this.records = new Records<Summary>(services.db, 'ai-summary', { fields: ['conversation'] })
  }

  /** Returns the messages that the user may read now. Empty for chats of others. */
  async readChat(conversation: string, [from, to]: [from: number, to: number], { userCode }: SessionUser) {
    const { history, profiles } = this.services.chat
    const lines: Line[] = []
    try {
      for (let last: MessageRow | undefined; ;) {
        const messages = history.messagesBetween(userCode, conversation, from, to, last?.seq)
        last = messages.at(-1)
        if (!last) return lines
        for (const message of messages) {
          const text = messageText(message)
          if (text) lines.push({ name: profiles.of(message.sender).nick, at: message.time * 1000, text })
        }
        await yieldIfNeeded()
      }
    } catch (error) {
      if (error instanceof Refused) return []
      throw error
    }
  }

  keep(summary: Summary, { companyId, userId }: SessionUser) {
    this.records.insert(summary, { companyId, ownerId: userId, createdAt: this.services.now() })
  }

  /** Returns the last ten summaries, oldest first, and then requests that are still running. */
  latest(conversation: string, { userId }: SessionUser): Page<AiSummary> {
    const { list, total } = this.records.page({ pageSize: 10 }, { ownerId: userId, where: { conversation } })
    const message = (type: string, content: string) => ({ type, content_type: 'text', content })
    const exchanges = [
      ...list.reverse().map(({ wish, text }) => [message('answer', text), message('question', wish)]),
      ...[...this.pendingQuestions.values()]
        .filter(asked => asked.owner === userId && asked.conversation === conversation)
        .map(({ wish }) => [message('question', wish)]),
    ]
    return { list: exchanges.map(data => ({ chatText: JSON.stringify({ data }) })), total }
  }
}
