import type { Agent, AnswerEvent, RetrievedDocument } from '../../src/api/records/ai'
import type { SessionUser } from '../../src/api/records/session'
import { Refused } from '../http/responses'
import { dictionaries, edition } from '../dictionaries/dictionaries'
import { Records, type PageQuery, type Stored } from '../storage/records'
import { defineDomain, type Services } from '../services'
import type { Helper } from './defaultHelpers'
import { PendingQuestions } from './pendingQuestions'

/** What one user and one helper have said to each other. */
interface Talk {
  botId: string
  /** When the last answer came; 0 without any. */
  talkedAt: number
  /** The address of the last document that came with a question. */
  fileUrl?: string
}

interface Asked {
  talkId: string
  question: string
  /** The address of the file that came with the question. */
  fileUrl?: string
}

export interface Exchange extends Asked {
  answer: string
  finds: RetrievedDocument[]
}

/** Exchanges that the history shows, and that a model gets to read. */
const shownExchanges = 200
const rememberedExchanges = 10

const ownType = dictionaries.get('version_str')!.find(({ dictLabel }) => dictLabel === edition)!.dictCode

/** The helpers of the companies, and each user's talks with them. */
class Helpers {
  private readonly helpers
  private readonly talks
  private readonly exchanges
  readonly pendingQuestions = new PendingQuestions<Asked>()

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
    this.helpers.insert({ ...helper, typeId: ownType }, { companyId })
  }

  /** What a helper of a company says of itself follows the domains that it knows. */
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
   * Each helper's newest talk with the user, the last one first. It counts once it has an answer, or while one is
   * written.
   */
  private newestTalks({ userId }: SessionUser) {
    const { list: talks } = this.talks.page(
      { pageSize: 1000 },
      { ownerId: userId, where: { talkedAt: { from: 1 } }, order: { talkedAt: 'desc' } },
    )
    const begun = [...this.pendingQuestions.values()]
      .reverse()
      .flatMap(({ talkId }) => this.talks.get(talkId) ?? [])
      .filter(({ createId }) => createId === userId)
    const newest = new Map<string, string>()
    for (const { id, botId } of [...begun, ...talks]) if (!newest.has(botId)) newest.set(botId, id)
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

  /** Those that the user has talked to, the last one first, and then the others of the company's edition. */
  mine(user: SessionUser) {
    const talks = this.newestTalks(user)
    const known = [...talks.keys()].flatMap(id => this.helpers.get(id) ?? [])
    const others = this.helpers
      .list({ companyId: user.companyId, where: { typeId: ownType }, isOldestFirst: true })
      .filter(({ id }) => !talks.has(id))
    return [...known, ...others].map(helper => this.show(helper, talks))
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

  // ---- Talks: each is its user's alone

  private ownTalk(id: string, botId: string, { userId }: SessionUser) {
    const talk = this.talks.get(id)
    if (talk?.createId !== userId || talk.botId !== botId) throw new Refused('该会话不存在')
    return talk
  }

  /** The talk with this id; without one, a new talk. */
  openTalk(id: string, botId: string, user: SessionUser) {
    if (id) return this.ownTalk(id, botId, user).id
    const { companyId, userId: ownerId } = user
    return this.talks.insert({ botId, talkedAt: 0 }, { companyId, ownerId, createdAt: this.services.now() })
      .id
  }

  /** What was said last, the oldest first. */
  private last = (talkId: string, pageSize: number) =>
    this.exchanges.page({ pageSize }, { where: { talkId } }).list.reverse()

  recentExchanges = (talkId: string) => this.last(talkId, rememberedExchanges)

  documentOf = (talkId: string) => this.talks.get(talkId)?.fileUrl

  keep(exchange: Exchange, id: string, { companyId, userId }: SessionUser) {
    const createdAt = this.services.now()
    this.services.db.transaction(() => {
      this.exchanges.insert(exchange, { companyId, ownerId: userId, createdAt }, id)
      const { talkId, fileUrl } = exchange
      this.talks.change(talkId, { talkedAt: createdAt, ...(fileUrl && { fileUrl }) })
    })()
  }

  /** One entry for each question and each answer, the newest first. */
  history(talkId: string, botId: string, user: SessionUser): AnswerEvent[] {
    this.ownTalk(talkId, botId, user)
    const questionOf = ({ question, fileUrl }: Asked) => ({
      type: 'question',
      content_type: fileUrl ? 'object_string' : 'text',
      content: fileUrl ? JSON.stringify([{ text: question }, { file_url: fileUrl }]) : question,
    })
    const answered = this.last(talkId, shownExchanges)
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
