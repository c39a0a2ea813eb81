import type { Agent, AnswerEvent, RetrievedDocument } from '../../src/api/records/ai'
import type { SessionUser } from '../../src/api/records/session'
import { Refused } from '../http/responses'
import { dictionaries, edition } from '../dictionaries/dictionaries'
import { atomic } from '../storage/database'
import { Records, type PageQuery, type Stored } from '../storage/records'
import { defineDomain, type Services } from '../services'
import type { Helper } from './defaultHelpers'
import { PendingQuestions } from './pendingQuestions'

/** A conversation between a user and an AI helper. */
interface Talk {
  botId: string
  /** The time of the last answer, or 0. */
  talkedAt: number
  /** The address of the last attached file. */
  fileUrl?: string
}

interface AskedQuestion {
  talkId: string
  question: string
  fileUrl?: string
}

export interface Exchange extends AskedQuestion {
  answer: string
  finds: RetrievedDocument[]
}

/** How many questions the history shows, and how many earlier ones the model gets. */
const maxShownExchanges = 200
const maxRecentExchanges = 10

const editionTypeId = dictionaries
  .get('version_str')!
  .find(({ dictLabel }) => dictLabel === edition)!.dictCode

/** The AI helpers, and their conversations with users. */
class Helpers {
  private readonly helpers
  private readonly talks
  private readonly exchanges
  readonly pendingQuestions = new PendingQuestions<AskedQuestion>()

  constructor(private readonly services: Pick<Services, 'db' | 'now' | 'access'>) {
    const { db, access } = services
    this.helpers = new Records<Helper>(db, 'ai-helper', { fields: ['typeId', 'botName'] })
    this.talks = new Records<Talk>(db, 'ai-talk', {
      fields: ['botId', 'talkedAt'],
      orders: [['createId', { talkedAt: 'desc' }]],
    })
    this.exchanges = new Records<Exchange>(db, 'ai-exchange', {
      fields: ['talkId'],
      orders: [['talkId', {}]],
    })
    access.add('ai-helper', {
      find: id => this.helpers.get(id),
      read: ({ companyId }, user) => companyId === user.companyId,
      change: () => false,
    })
  }

  add(companyId: string, helper: Omit<Helper, 'typeId'>) {
    this.helpers.insert({ ...helper, typeId: editionTypeId }, { companyId })
  }

  updateTexts(companyId: string, { botName, description, questions }: Omit<Helper, 'typeId'>) {
    for (const helper of this.helpers.list({ companyId, where: { botName } }))
      this.helpers.change(helper, { description, questions })
  }

  get(id: string, { companyId }: SessionUser) {
    const helper = this.helpers.get(id)
    if (helper?.companyId !== companyId) throw new Refused('该助手不存在')
    return helper
  }

  /**
   * Returns the user's latest talk with each helper, latest first. Talks without answers only count while the first
   * answer is being written.
   */
  private newestTalks({ userId }: SessionUser) {
    const { list: talks } = this.talks.page(
      { pageSize: 1000 },
      { ownerId: userId, where: { talkedAt: { from: 1 } }, order: { talkedAt: 'desc' } },
    )
    const unansweredTalks = [...this.pendingQuestions.values()]
      .reverse()
      .flatMap(({ talkId }) => this.talks.get(talkId) ?? [])
      .filter(({ createId }) => createId === userId)
    const newest = new Map<string, string>()
    for (const { id, botId } of [...unansweredTalks, ...talks]) if (!newest.has(botId)) newest.set(botId, id)
    return newest
  }

  private show = (
    { id, botName, description, coverUrl }: Stored<Helper>,
    talks: Map<string, string>,
  ): Agent => ({
    botId: id,
    botName,
    description,
    coverUrl,
    agentsTypeId: id,
    conversationId: talks.get(id) ?? '',
  })

  /**
   * Returns the helpers that the user has talked to, latest first, and then the others for the company's product
   * edition.
   */
  mine(user: SessionUser) {
    const talks = this.newestTalks(user)
    const talkedTo = [...talks.keys()].flatMap(id => this.helpers.get(id) ?? [])
    const others = this.helpers
      .list({ companyId: user.companyId, where: { typeId: editionTypeId }, isOldestFirst: true })
      .filter(({ id }) => !talks.has(id))
    return [...talkedTo, ...others].map(helper => this.show(helper, talks))
  }

  page({ typeId, botName, ...page }: PageQuery & { typeId?: number; botName?: string }, user: SessionUser) {
    const talks = this.newestTalks(user)
    const { list, total } = this.helpers.page(page, {
      companyId: user.companyId,
      where: { typeId, botName: { contains: botName } },
      isOldestFirst: true,
    })
    return { list: list.map(helper => this.show(helper, talks)), total }
  }

  // ---- Talks, which only their user can see

  private ownTalk(id: string, botId: string, { userId }: SessionUser) {
    const talk = this.talks.get(id)
    if (talk?.createId !== userId || talk.botId !== botId) throw new Refused('该会话不存在')
    return talk
  }

  /** Returns the id of the user's talk, or of a new one if `id` is empty. */
  openTalk(id: string, botId: string, user: SessionUser) {
    if (id) return this.ownTalk(id, botId, user).id
    const { companyId, userId: ownerId } = user
    return this.talks.insert({ botId, talkedAt: 0 }, { companyId, ownerId, createdAt: this.services.now() })
      .id
  }

  /** Oldest first. */
  private lastExchanges = (talkId: string, pageSize: number) =>
    this.exchanges.page({ pageSize }, { where: { talkId } }).list.reverse()

  recentExchanges = (talkId: string) => this.lastExchanges(talkId, maxRecentExchanges)

  documentOf = (talkId: string) => this.talks.get(talkId)?.fileUrl

  keep(exchange: Exchange, id: string, { companyId, userId }: SessionUser) {
    const createdAt = this.services.now()
    atomic(this.services.db, () => {
      this.exchanges.insert(exchange, { companyId, ownerId: userId, createdAt }, id)
      const { talkId, fileUrl } = exchange
      this.talks.change(talkId, { talkedAt: createdAt, ...(fileUrl && { fileUrl }) })
    })
  }

  /** Returns questions and answers as separate entries, newest first. */
  history(talkId: string, botId: string, user: SessionUser): AnswerEvent[] {
    this.ownTalk(talkId, botId, user)
    const questionOf = ({ question, fileUrl }: AskedQuestion) => ({
      type: 'question',
      content_type: fileUrl ? 'object_string' : 'text',
      content: fileUrl ? JSON.stringify([{ text: question }, { file_url: fileUrl }]) : question,
    })
    const answered = this.lastExchanges(talkId, maxShownExchanges)
      .reverse()
      .flatMap(exchange => {
        const { id, createdAt, answer: content, finds: itemRetriever } = exchange
        const common = { chat_id: id, conversation_id: talkId, created_at: Math.floor(createdAt / 1000) }
        return [
          { ...common, type: 'answer', content_type: 'text', content, itemRetriever },
          { ...common, ...questionOf(exchange) },
        ]
      })
    const unanswered = [...this.pendingQuestions]
      .filter(([, asked]) => asked.talkId === talkId)
      .map(([chat_id, asked]) => ({ chat_id, conversation_id: talkId, ...questionOf(asked) }))
    return [...unanswered.reverse(), ...answered]
  }
}

export const helpersOf = defineDomain(services => new Helpers(services))
