import { z } from 'zod'
import { listQuery, Refused } from '../http/responses'
import { files, id, idOrNone, maxTextLength, oneOf, pathOrNone, text } from '../http/fields'
import type { ArticleKind } from './articleKinds'

/** Ids or codes of people, departments or companies: an array, or a text joined by ",". */
const idList = z
  .union([z.string().transform(value => value.split(',')), z.array(z.string())])
  .nullish()
  .transform(list => [...new Set(list)].filter(Boolean))
  .pipe(z.array(z.string().max(64)).max(10_000))

/** A video on this server, or an HTTPS address. */
const videoLink = z
  .string()
  .trim()
  .max(2000)
  .regex(/^$|^https:\/\/[^\s"'<>]+$|^\/?files\//, '视频链接须以https://开头')
  .nullish()
  .transform(link => link ?? '')

const article = z.object({
  title: text(200),
  /** 0: article, 1: video, 2: forum post. */
  tab: z.enum(['0', '1', '2']).catch('0'),
  content: text(maxTextLength),
  accessory: files,
  surfacePlot: pathOrNone,
  video: pathOrNone,
  videoLink,
  typeId: idOrNone,
  scope: oneOf(1, 2, 3, 4),
  /** 0: save as draft, 2: publish. */
  status: oneOf(0, 2),
  authorizedUser: idList,
  deptCode: idList,
  mustRead: idList,
  mustComment: idList,
})
export type ArticleForm = z.output<typeof article>

export const newArticle = article
export const changedArticle = article.extend({ repositoryId: id })
export const newSpaceArticle = article.extend({ spaceId: id })
export const changedSpaceArticle = newSpaceArticle.extend({ repositoryId: id })
export const newClass = article
export const changedClass = article.extend({ universityId: id })

/** Refuses to publish articles that lack a required field. */
export function checkFilled(
  { title, content, typeId, scope, authorizedUser, deptCode }: ArticleForm,
  kind: ArticleKind,
) {
  const missing = [
    [title.trim(), '请输入文章标题'],
    [content.trim(), '请输入内容'],
    [typeId, kind === 'class' ? '请选择行业类别' : '请选择标签类别'],
    [kind !== 'article' || scope !== 2 || authorizedUser.length, '请选择授权用户'],
    [kind !== 'article' || scope !== 4 || deptCode.length, '请选择共享部门'],
    [kind !== 'class' || scope !== 2 || authorizedUser.length, '请选择可见公司'],
    [kind !== 'class' || scope !== 3 || authorizedUser.length, '请选择可见个人'],
  ].find(([value]) => !value)
  if (missing) throw new Refused(String(missing[1]))
}

export const decision = z.object({ round: z.number() })
export const rejection = decision.extend({ repositoryId: id, auditRemark: text(500) })

const title = z.string().max(200).optional()
const articleSearch = { title, typeId: id.optional(), operation: z.coerce.number().default(1) }
export const articlesQuery = listQuery(articleSearch)
export const spaceArticlesQuery = listQuery({ ...articleSearch, spaceId: id })
export const classesQuery = listQuery({ ...articleSearch, industryCode: id.optional() })
export type ArticlesQuery = z.output<typeof classesQuery>

export const memosQuery = listQuery({ title })
export const releasesQuery = listQuery({ scope: oneOf(1, 2, 3, 4).optional(), status: oneOf(1, 2, 3, 5) })
export const worksQuery = listQuery({
  userId: id,
  status: oneOf(1, 2, 3, 5),
  /** 4: articles, 5: videos. */
  operation: oneOf(4, 5).optional(),
})

export const typeQuery = z.object({ typeName: text(100) })
export const spaceTypeQuery = typeQuery.extend({ spaceId: id })

export const spacesQuery = listQuery({ spaceName: z.string().max(200).optional() })

/** Reading time in seconds since the last request, up to a day. */
export const readingSeconds = z.coerce
  .number()
  .catch(0)
  .transform(seconds => Math.min(Math.max(Math.trunc(seconds), 0), 86_400))

export const like = z.object({ businessId: id })
export const permissions = z.object({
  universityId: id,
  type: oneOf(1, 2, 3),
  companyIds: idList,
  userIds: idList,
})

// Experts

export const expertsQuery = listQuery({
  /** 1: only experts whom the user follows. */
  queryType: oneOf(0, 1).default(0),
  industryCode: id.optional(),
  expertName: z.string().max(100).optional(),
})
export const followsQuery = listQuery({
  /** 0: people whom `userId` follows, 1: that user's followers. */
  queryType: oneOf(0, 1).default(0),
  userId: id,
})
export const expertQuery = z.object({ userId: id })
export const follow = z.object({ beFollowedUserId: id })
export const profile = z.object({ introduction: text(maxTextLength), assistantUserId: idOrNone })
