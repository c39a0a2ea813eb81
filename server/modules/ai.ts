import { basename } from 'node:path'
import { Hono } from 'hono'
import { z } from 'zod'
import type { AnswerEvent } from '../../src/api/records/ai'
import type { SessionUser } from '../../src/api/records/session'
import { decodeSafely } from '../../src/app/formatting/values'
import { TYPES } from '../../src/chat/client/types'
import { writeAnswer } from '../ai/answer'
import { readAttachment, addDocumentTexts, type Attachment } from '../ai/documents'
import { helpersOf, type Exchange } from '../ai/helpers'
import { summaryPeriod } from '../ai/period'
import { namesRecords } from '../ai/question'
import { defaultHelpers } from '../ai/defaultHelpers'
import { searchedKindsOf, type SearchedKind } from '../ai/sources'
import { AnswerStreams } from '../ai/answerStreams'
import { Summaries } from '../ai/summaries'
import { writeSummary } from '../ai/summary'
import { body, listQuery, membersOnly, ok, query } from '../http/responses'
import type { SearchResultOfKind } from '../search'
import type { RouteEnv, Services } from '../services'
import type { Stored } from '../storage/records'

const text = z
  .string()
  .nullish()
  .transform(value => value ?? '')

const questionForm = z.object({
  botId: z.coerce.string(),
  content: z.string().trim().min(1, '请输入内容').max(20_000),
  conversationId: text,
  /** Only files of this server. Anybody who knows the name of a file may read it, since names can't be guessed. */
  fileUrl: z
    .string()
    .max(5000)
    .regex(/\/files\/[0-9a-f]{32}[\w.]*(\/[^/]*)?$/)
    .optional(),
})
const stopForm = z.object({ conversationId: text, chatId: z.string() })
const typeQuery = listQuery({ typeId: z.coerce.number().optional(), botName: z.string().optional() })
const chatQuery = z.object({ userCode: text, groupId: text })
const summaryForm = chatQuery.extend({
  type: z.coerce.number().pipe(z.literal([1, 2, 3, 4])),
  startTime: text,
  endTime: text,
  text: text.pipe(z.string().trim().max(2000)),
})

/** In ms. Older search results may be outdated, so they are no longer added to the next question. */
const maxFindsAge = 3600_000

const conversationOf = ({ userCode, groupId }: z.output<typeof chatQuery>) =>
  groupId ? TYPES.GROUP + groupId : TYPES.C2C + userCode

/** AI helpers, which answer from records that the user may read, and summaries of chats. */
export function routes(services: Services) {
  const { search, settings, now } = services
  const helpers = helpersOf(services)
  const summaries = new Summaries(services)
  const answers = new AnswerStreams()
  const toAnswerEvent = (content: string): Partial<AnswerEvent> => ({
    content,
    created_at: Math.floor(now() / 1000),
  })

  /**
   * Returns the question's file, or else the last document of the conversation. An unreadable file is only returned
   * for its own question, so that the answer mentions it once.
   */
  async function attachmentFor(talkId: string, fileUrl?: string) {
    const address = fileUrl ?? helpers.documentOf(talkId)
    const file = /\/files\/([^/]+)/.exec(address ?? '')?.[1]
    const attachment = file ? await readAttachment(file, fileName(address!), services) : undefined
    const isReadable = attachment?.text || (attachment?.picture && settings.modelServiceUrl)
    return fileUrl || isReadable ? attachment : undefined
  }

  /** Returns the search results of the last answer, since the next question may be about the same records. */
  const previousFinds = (talk: Stored<Exchange>[]) =>
    talk
      .slice(-1)
      .flatMap(({ finds, createdAt }) =>
        finds.map(({ document_name: title, content, kind = '资料', at = 0, foundAt = createdAt }) => ({
          kind,
          title,
          content,
          relevantAt: at,
          foundAt,
        })),
      )
      .filter(({ foundAt }) => now() - foundAt < maxFindsAge)

  /** Returns the attachment and the records on which the answer is based. */
  async function findsFor(
    content: string,
    user: SessionUser,
    sources: SearchedKind[],
    attachment?: Attachment,
    isNewAttachment = false,
  ) {
    const attachmentFinds = attachment?.text
      ? [{ kind: '附件', title: attachment.name, relevantAt: now(), content: attachment.text }]
      : []
    // Without a model, the answer lists all results, so weak ones are left out.
    const found = await search.find(content, user, sources, {
      otherResults: attachmentFinds,
      isStrict: !settings.modelServiceUrl,
      isAboutOthers: isNewAttachment,
    })
    // The search may also find the attachment among the user's files.
    const finds = found.filter(({ kind, title }) => kind === '附件' || title !== attachment?.name)
    await addDocumentTexts(finds, services)
    return finds
  }

  return new Hono<RouteEnv>()
    .get('/cozeAgents/myBotsList', c => ok(c, helpers.mine(c.get('user'))))
    .get('/cozeAgents/typeList', c => ok(c, helpers.page(query(c, typeQuery), c.get('user'))))
    .get('/cozeAgents/detail/:id', c => {
      const { description, questions } = helpers.get(c.req.param('id'), c.get('user'))
      const data = { description, onboarding_info: { suggested_questions: questions } }
      return ok(c, JSON.stringify({ data }))
    })
    .get('/cozeAgents/messageList/:botId/:talkId', c => {
      const { botId, talkId } = c.req.param()
      return ok(c, { messageList: JSON.stringify({ data: helpers.history(talkId, botId, c.get('user')) }) })
    })
    .post('/cozeAgents/chat', membersOnly, async c => {
      const user = c.get('user')
      const { botId, content, conversationId, fileUrl } = await body(c, questionForm)
      const { instruction, botName } = helpers.get(botId, user)
      answers.checkLimit(user.userId)
      const talkId = helpers.openTalk(conversationId, botId, user)
      const exchange = { talkId, question: content, fileUrl }
      let finds: (SearchResultOfKind & { foundAt?: number })[] = []
      async function* write(stopped: AbortSignal) {
        const attachment = await attachmentFor(talkId, fileUrl)
        const talk = helpers.recentExchanges(talkId)
        finds = await findsFor(content, user, searchedKindsOf(botName), attachment, !!fileUrl)
        // Without a model, the answer lists all results. Previous ones are only added if the question finds none and
        // doesn't say which records it is about.
        if (settings.modelServiceUrl || (!finds.length && !namesRecords(content, now()))) {
          const titles = new Set(finds.map(({ title }) => title))
          const previous = previousFinds(talk).filter(
            ({ kind, title }) => kind !== '附件' && !titles.has(title),
          )
          finds = [...finds, ...previous].slice(0, 10)
        }
        const { nickName: asker } = user
        yield* writeAnswer(
          { text: content, attachment, talk, finds, instruction, asker, now: now() },
          settings,
          stopped,
        )
      }
      return answers.stream(
        c,
        user.userId,
        { conversation_id: talkId },
        (stopped, id) => helpers.pendingQuestions.track(id, exchange, write(stopped)),
        (text, id) => {
          const itemRetriever = finds.map(({ title, content, kind, relevantAt, foundAt }) => ({
            document_name: title,
            content: content.slice(0, 5000),
            kind,
            at: relevantAt,
            foundAt,
          }))
          helpers.keep({ ...exchange, answer: text, finds: itemRetriever }, id, user)
          return [{ ...toAnswerEvent(text), itemRetriever }]
        },
      )
    })
    .post('/cozeAgents/cancel', async c => {
      answers.stop((await body(c, stopForm)).chatId, c.get('user').userId)
      return ok(c)
    })
    .post('/cozeAgents/buildResult', membersOnly, async c => {
      const user = c.get('user')
      const form = await body(c, summaryForm)
      const conversation = conversationOf(form)
      const lines = await answers.prepare(user.userId, () =>
        summaries.readChat(conversation, summaryPeriod(form, now()), user),
      )
      if (!lines.length) return c.json({ code: 505, msg: '没有可以总结的聊天记录' }, 505)
      const request = { conversation, wish: form.text }
      return answers.stream(
        c,
        user.userId,
        { conversation_id: conversation },
        (stopped, id) =>
          summaries.pendingQuestions.track(
            id,
            { ...request, owner: user.userId },
            writeSummary(lines, form.text, settings, stopped),
          ),
        text => {
          summaries.keep({ ...request, text }, user)
          // The app ignores the first complete answer and shows the second.
          return [toAnswerEvent(text), toAnswerEvent(text)]
        },
      )
    })
    .get('/cozeAgents/buildResultHistory', c =>
      ok(c, summaries.latest(conversationOf(query(c, chatQuery)), c.get('user'))),
    )
}

/** The original name of a file, which is the last part of its address. */
const fileName = (address: string) => decodeSafely(basename(address))

export const companyMigrations = {
  'AI helpers'(services: Services, companyId: string) {
    const helpers = helpersOf(services)
    for (const sample of defaultHelpers) helpers.add(companyId, sample)
  },
  'AI helpers with questions for any company'(services: Services, companyId: string) {
    const helpers = helpersOf(services)
    for (const sample of defaultHelpers) helpers.updateTexts(companyId, sample)
  },
}
