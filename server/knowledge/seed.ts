import { randomBytes } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { z } from 'zod'
import { currentAuditorIds } from '../audit'
import { commentsOf } from '../comments'
import { industries } from '../dictionaries/dictionaries'
import { forSamples, type Services } from '../services'
import { Articles, articlesOf } from './articles'
import type { ArticleKind } from './articleKinds'
import { auditCard, Publishing } from './publishing'
import { newArticle } from './requests'
import { articleSamples, classSamples, followerSamples, spaceSamples, type ArticleSample } from './samples'
import type { TypeNames } from './articleTypes'

/** The article types that each company starts with. */
const types: TypeNames = {
  制度: { 人事: {}, 行政: {}, 财务: {} },
  业务: { 方案: {}, 案例: {}, 流程: {} },
  技术: { 经验: {}, 报告: {}, 工具: {} },
  培训: { 新人: {}, 专业: {} },
}

const classTypes: Record<string, TypeNames> = {
  软件和信息技术服务: { 开发: { 客户端: {}, 服务端: {} }, 测试: {}, 产品: {}, 团队: {} },
  批发和零售业: { 采购: {}, 仓储: {}, 销售: {} },
}

const drawing = ([from, to]: [string, string]) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 160 160"><linearGradient id="g" x2="1" y2="1">
<stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient><path fill="url(#g)" d="M0 0h160v160H0z"/>
<path fill="#fff" opacity=".85" d="M36 40h88v10H36zM36 62h64v10H36zM36 84h76v10H36z"/>
<circle cx="116" cy="120" r="22" fill="#fff" opacity=".3"/></svg>`

const samplePeople =
  'linxm mawj chenyn zhaozx sunrx wujj huangyt liusy zhengkx hejs gaoyh linxm.hc xuhc songjn tangym hanxue xiaomo xiaofan'.split(
    ' ',
  )
/** Whether the people in the samples exist, and none has left. */
const hasSamples = ({ people }: Services, companyId: string) =>
  people.hasSamplePeople(companyId) &&
  people.accounts.count({ where: { userName: samplePeople, gone: false } }) === samplePeople.length

/** Creates articles in the same way as users, but at past times. */
function createSampleWriter(services: Services) {
  const { people, now, filesFolder } = services
  let clock = now()
  const sampleServices = forSamples(services, () => clock)
  const articles = new Articles(sampleServices)
  const publishing = new Publishing(sampleServices, articles)
  const comments = commentsOf(sampleServices)
  const idOf = (userName: string) => people.byUserName(userName).userId

  const storeFile = (content: string | Buffer, ending: string) => {
    const stored = `${randomBytes(16).toString('hex')}.${ending}`
    writeFileSync(join(filesFolder, stored), content)
    return `/files/${stored}`
  }
  const film = (name: string) => storeFile(readFileSync(new URL(`films/${name}.mp4`, import.meta.url)), 'mp4')
  const attachmentsOf = (texts: Record<string, string>) =>
    Object.entries(texts).map(([name, text], uid) => {
      const type = name.split('.').at(-1)!
      return { uid, name, type, status: 'success', url: storeFile(`\uFEFF${text}`, type) }
    })

  function write(kind: ArticleKind, sample: ArticleSample, spaceId = '') {
    const { from, type = '', at, scope = 1, state, rejected } = sample
    const [days, time] = at
    const [hours, minutes] = time.split(':').map(Number)
    const date = new Date(now())
    date.setDate(date.getDate() - days)
    clock = Math.min(date.setHours(hours, minutes, 0, 0), now())
    const author = people.byUserName(from)
    const [typeFound] = type ? articles.searchTypes(author, kind, type, spaceId) : []
    const audience = sample.for ?? []
    const form: z.input<typeof newArticle> = {
      title: sample.title,
      content: sample.content,
      tab: sample.film ? '1' : (sample.tab ?? '0'),
      video: sample.film && film(sample.film),
      typeId: typeFound ? Object.values(typeFound)[0] : '',
      scope,
      status: state === 'draft' ? 0 : 2,
      surfacePlot: sample.cover && storeFile(drawing(sample.cover), 'svg'),
      accessory: JSON.stringify(attachmentsOf(sample.files ?? {})),
      authorizedUser: kind === 'class' && scope === 2 ? audience : scope === 4 ? [] : audience.map(idOf),
      deptCode:
        scope === 4 ? people.departments.ids({ companyId: author.companyId, where: { name: audience } }) : [],
      mustRead: sample.mustRead?.map(idOf),
      mustComment: sample.mustComment?.map(idOf),
    }
    const id = publishing.save(author, kind, newArticle.parse(form), { spaceId })
    if (sample.isSheet) articles.records.change(id, { ctype: '2', content: '', beginning: '' })

    if (kind !== 'class' && !['draft', 'waits'].includes(state ?? '')) {
      const auditor = articles.access.auditorsOf(author.companyId).find(userId => userId !== author.userId)!
      const { round } = articles.records.get(id)!.audit
      publishing.decide(people.user(auditor)!, id, {
        decision: rejected ? 'rejected' : 'passed',
        remark: rejected,
        round,
      })
    }
    if (state === 'off the shelf') publishing.takeOffShelf(author, [id])
    const { readBy = {}, likedBy = [], collectedBy = [] } = sample
    for (const [reader, seconds] of Object.entries(readBy)) articles.reads.add(id, idOf(reader), seconds)
    for (const reader of likedBy) articles.likes.add(id, idOf(reader))
    for (const reader of collectedBy) articles.collections.add(id, idOf(reader))
    for (const [from, content] of sample.comments ?? [])
      comments.records.insert(
        { businessId: id, threadId: '', content, voucher: [] },
        { companyId: author.companyId, ownerId: idOf(from), createdAt: clock },
      )
    return id
  }
  /** Runs the jobs that the samples have caused. */
  const finish = () => {
    clock = now()
    sampleServices.jobQueue.run(Infinity)
  }
  return { articles, write, finish }
}

/**
 * Creates article types and auditors for a company, and articles in every state for the sample company. Nobody is
 * notified.
 */
export function seedKnowledge(services: Services, companyId: string) {
  const { people } = services
  const { articles, write, finish } = createSampleWriter(services)
  articles.types.insertTree(companyId, types, { company: companyId })
  people.appointAdministrator(companyId)
  const administrator = people.accounts.find({ companyId, where: { isSysAdmin: true, gone: false } })
  const isSample = hasSamples(services, companyId)
  const auditors = isSample
    ? ['linxm', 'mawj'].map(name => people.byUserName(name).userId)
    : administrator
      ? [administrator.id]
      : []
  articles.access.auditors.insert({ auditors }, { companyId })
  if (!isSample) return

  people.accounts.change(people.byUserName('wujj').userId, { knowledgePermissions: 0 })
  for (const sample of articleSamples) write('article', sample)
  for (const { name, by, members, types, articles: samples } of spaceSamples) {
    const memberIds = people.accounts.ids({ where: { userName: [by, ...members], gone: false } })
    const ownerId = people.byUserName(by).userId
    const { id } = articles.access.spaces.insert(
      { spaceName: name, avatar: '', members: memberIds },
      { companyId, ownerId, createdAt: services.now() - 30 * 86_400_000 },
    )
    articles.types.insertTree(id, types, { company: companyId })
    for (const sample of samples) write('space article', sample, id)
  }
  finish()
}

export function seedClassTypes(services: Services) {
  const { types } = new Articles(forSamples(services))
  for (const { industryCode, industryName } of industries)
    types.insertTree('university', classTypes[industryName] ?? { 管理: {}, 业务: {} }, { industryCode })
}

export function seedClasses(services: Services, companyId: string) {
  if (!hasSamples(services, companyId)) return
  const { articles, write, finish } = createSampleWriter(services)
  for (const sample of classSamples) {
    const id = write('class', sample)
    // Early versions of the university stored these values.
    if (sample.isOld) articles.records.change(id, { tab: '\0', ctype: '\0' })
  }
  finish()
  const idOf = (userName: string) => services.people.byUserName(userName).userId
  for (const [expert, followers] of Object.entries(followerSamples))
    for (const follower of followers) articles.follows.add(idOf(expert), idOf(follower))
}

/** Adds chat cards for articles that wait for an audit. They don't count as unread. */
export function seedAuditCards(services: Services, companyId: string) {
  if (!hasSamples(services, companyId)) return
  const { chat } = services
  const { records } = articlesOf(services)
  const waiting = records.list({ companyId, where: { kind: 'article', status: 1 } })
  // Messages of a chat have to be added in the order of time.
  for (const article of waiting.sort((one, other) => one.time - other.time))
    chat.addPastNotice({ to: currentAuditorIds(article.audit), ...auditCard(article) }, article.time, true)
  chat.threads.sortByTime()
}
