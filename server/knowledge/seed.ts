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

/** By what companies sort their articles at first. */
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
/** Not where one of those whom the samples name has left. */
const hasSamples = ({ people }: Services, company: string) =>
  people.hasSamplePeople(company) &&
  people.accounts.count({ where: { userName: samplePeople, gone: false } }) === samplePeople.length

/** Writes samples as people do, at the times when they would have. */
function writerOfSamples(services: Services) {
  const { people, now, filesFolder } = services
  let clock = now()
  const then = forSamples(services, () => clock)
  const articles = new Articles(then)
  const publishing = new Publishing(then, articles)
  const comments = commentsOf(then)
  const idOf = (userName: string) => people.byUserName(userName).userId

  const keep = (content: string | Buffer, ending: string) => {
    const stored = `${randomBytes(16).toString('hex')}.${ending}`
    writeFileSync(join(filesFolder, stored), content)
    return `/files/${stored}`
  }
  const film = (name: string) => keep(readFileSync(new URL(`films/${name}.mp4`, import.meta.url)), 'mp4')
  const attached = (texts: Record<string, string>) =>
    Object.entries(texts).map(([name, text], uid) => {
      const type = name.split('.').at(-1)!
      return { uid, name, type, status: 'success', url: keep(`\uFEFF${text}`, type) }
    })

  function write(kind: ArticleKind, sample: ArticleSample, spaceId = '') {
    const { from, type = '', at, scope = 1, state, rejected } = sample
    const [days, time] = at
    const [hours, minutes] = time.split(':').map(Number)
    const date = new Date(now())
    date.setDate(date.getDate() - days)
    clock = Math.min(date.setHours(hours, minutes, 0, 0), now())
    const author = people.byUserName(from)
    const [found] = type ? articles.searchTypes(author, kind, type, spaceId) : []
    const chosen = sample.for ?? []
    const form: z.input<typeof newArticle> = {
      title: sample.title,
      content: sample.content,
      tab: sample.film ? '1' : (sample.tab ?? '0'),
      video: sample.film && film(sample.film),
      typeId: found ? Object.values(found)[0] : '',
      scope,
      status: state === 'draft' ? 0 : 2,
      surfacePlot: sample.cover && keep(drawing(sample.cover), 'svg'),
      accessory: JSON.stringify(attached(sample.files ?? {})),
      authorizedUser: kind === 'class' && scope === 2 ? chosen : scope === 4 ? [] : chosen.map(idOf),
      deptCode:
        scope === 4 ? people.departments.ids({ companyId: author.companyId, where: { name: chosen } }) : [],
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
  /** What their writing has set in motion ends here. */
  const finish = () => {
    clock = now()
    then.jobQueue.run(Infinity)
  }
  return { articles, write, finish }
}

/** What each company starts with, and in the sample company articles in every state. Nobody is told of these. */
export function seedKnowledge(services: Services, companyId: string) {
  const { people } = services
  const { articles, write, finish } = writerOfSamples(services)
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

/** By what the classes of each industry are sorted. */
export function seedClassTypes(services: Services) {
  const { types } = new Articles(forSamples(services))
  for (const { industryCode, industryName } of industries)
    types.insertTree('university', classTypes[industryName] ?? { 管理: {}, 业务: {} }, { industryCode })
}

/** Classes by people of several companies. */
export function seedClasses(services: Services, company: string) {
  if (!hasSamples(services, company)) return
  const { articles, write, finish } = writerOfSamples(services)
  for (const sample of classSamples) {
    const id = write('class', sample)
    // As the first versions of the university kept them.
    if (sample.isOld) articles.records.change(id, { tab: '\0', ctype: '\0' })
  }
  finish()
  const idOf = (userName: string) => services.people.byUserName(userName).userId
  for (const [expert, followers] of Object.entries(followerSamples))
    for (const follower of followers) articles.follows.add(idOf(expert), idOf(follower))
}

/** Asks the auditors for what waits in the samples, as something that they have seen. */
export function seedAuditCards(services: Services, companyId: string) {
  if (!hasSamples(services, companyId)) return
  const { chat } = services
  const { records } = articlesOf(services)
  const waiting = records.list({ companyId, where: { kind: 'article', status: 1 } })
  // A chat keeps the order of time.
  for (const article of waiting.sort((one, other) => one.time - other.time))
    chat.addPastNotice({ to: currentAuditorIds(article.audit), ...auditCard(article) }, article.time, true)
  chat.threads.sortByTime()
}
