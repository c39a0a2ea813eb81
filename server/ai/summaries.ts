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

interface Asked {
  /** As its asker's phone calls it. */
  conversation: string
  wish: string
}
interface Summary extends Asked {
  text: string
}

/** The summaries that people had made of their chats, each its asker's alone. */
export class Summaries {
  private readonly records
  /** The owner is the `userId` of who asked. */
  readonly pendingQuestions = new PendingQuestions<Asked & { owner: string }>()

  constructor(private readonly services: Pick<Services, 'db' | 'now' | 'chat'>) {
    this.records = new Records<Summary>(services.db, 'ai-summary', { fields: ['conversation'] })
  }

  /** What was said there, as far as the user can read it now: nothing of a chat that is not theirs. */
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

  /** The last ten, the oldest of them first, and what is on its way. */
  latest(conversation: string, { userId }: SessionUser): Page<AiSummary> {
    const { list, total } = this.records.page({ pageSize: 10 }, { ownerId: userId, where: { conversation } })
    const part = (type: string, content: string) => ({ type, content_type: 'text', content })
    const exchanges = [
      ...list.reverse().map(({ wish, text }) => [part('answer', text), part('question', wish)]),
      ...[...this.pendingQuestions.values()]
        .filter(asked => asked.owner === userId && asked.conversation === conversation)
        .map(({ wish }) => [part('question', wish)]),
    ]
    return { list: exchanges.map(data => ({ chatText: JSON.stringify({ data }) })), total }
  }
}
