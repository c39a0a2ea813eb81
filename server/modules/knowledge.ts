import { Hono, type Context } from 'hono'
import { body, change, validate, ok, query } from '../http/responses'
import { batchIds } from '../http/fields'
import { articlePage } from '../knowledge/articlePage'
import { articlesOf } from '../knowledge/articles'
import { publishingOf } from '../knowledge/publishing'
import {
  articlesQuery,
  changedArticle,
  changedSpaceArticle,
  decision,
  like,
  memosQuery,
  newArticle,
  newSpaceArticle,
  readingSeconds,
  rejection,
  releasesQuery,
  spaceArticlesQuery,
  spacesQuery,
  spaceTypeQuery,
  typeQuery,
} from '../knowledge/requests'
import { seedKnowledge } from '../knowledge/seed'
import { writtenPage } from '../plainPage'
import type { RouteEnv, Services } from '../services'

/** Articles of the company, and of knowledge spaces that its people have joined. */
export function routes(services: Services) {
  const articles = articlesOf(services)
  const publishing = publishingOf(services)

  const idsOf = (c: Context) => validate(c.req.param('ids'), batchIds)
  const app = new Hono<RouteEnv>()

  // Articles and online classes

  for (const base of ['/repository/v2', '/smarkSpace', '/university'])
    // Stores the reader and the reading time, although the app sends GET.
    app.get(`${base}/getInfoById/:id/:seconds`, c => {
      const [user, id] = [c.get('user'), c.req.param('id')]
      const seconds = validate(c.req.param('seconds'), readingSeconds)
      const { leaves, sharing } = c.req.query()
      return change(
        c,
        () =>
          leaves
            ? void articles.read(user, id, seconds)
            : articles.get(user, id, seconds, { sharing: !!sharing }),
        { isMinor: true, isReading: true },
      )
    })

  for (const base of ['/repository/v2', '/university'])
    app
      .put(`${base}/batchLaunch/:ids`, c => change(c, () => publishing.putOnShelf(c.get('user'), idsOf(c))))
      .put(`${base}/bulkOffShelves/:ids`, c =>
        change(c, () => publishing.takeOffShelf(c.get('user'), idsOf(c))),
      )
      .post(`${base}/addCollect/:id`, c =>
        change(c, () => articles.mark(c.get('user'), 'collections', c.req.param('id'))),
      )
      .delete(`${base}/cancelCollect/:id`, c =>
        change(c, () => articles.unmark(c.get('user'), 'collections', c.req.param('id'))),
      )
      .get(`${base}/collectUserInfo/:id`, c =>
        ok(c, articles.markedBy(c.get('user'), 'collections', c.req.param('id'))),
      )
  app
    .post('/like/v1/clickop', async c => {
      const { businessId } = await body(c, like)
      return change(c, () => articles.mark(c.get('user'), 'likes', businessId))
    })
    .delete('/like/v1/unlike/:id', c =>
      change(c, () => articles.unmark(c.get('user'), 'likes', c.req.param('id'))),
    )
    .get('/like/v1/likeUserInfo/:id', c =>
      ok(c, articles.markedBy(c.get('user'), 'likes', c.req.param('id'))),
    )

  // The knowledge base

  app
    .get('/knowledge-base/v1/queryPermissions', c =>
      ok(c, { isPermissions: articles.access.permissionsOf(c.get('user')) }),
    )
    .post('/repository/v2/queryList', async c =>
      ok(c, articles.list(c.get('user'), 'article', await body(c, articlesQuery))),
    )
    .post('/repository/v2/getTitleList', async c =>
      ok(c, articles.titles(c.get('user'), 'article', await body(c, articlesQuery))),
    )
    .get('/repository/v2/repositoryTypeTree', c => ok(c, articles.typeTree(c.get('user'), 'article')))
    .post('/repository/v2/repositoryTypeByName', async c => {
      const { typeName } = await body(c, typeQuery)
      return ok(c, articles.searchTypes(c.get('user'), 'article', typeName))
    })
    .get('/repository/v2/getHisByRepositoryId/:id', c =>
      ok(c, articles.history(c.get('user'), c.req.param('id'))),
    )
    .post('/repository/v2/pageStickyNote', async c =>
      ok(c, articles.memos(c.get('user'), await body(c, memosQuery))),
    )
    .post('/repository/v2/pageMyPost', async c =>
      ok(c, articles.releases(c.get('user'), await body(c, releasesQuery))),
    )
    .get('/repository/v2/myPostTotal', c => ok(c, articles.releaseCounts(c.get('user'))))
    .post('/repository/v2/addRepository', async c => {
      const form = await body(c, newArticle)
      return change(c, () => publishing.save(c.get('user'), 'article', form), {
        onResubmit: id => publishing.resubmit(c.get('user'), 'article', form, { id }),
      })
    })
    .put('/repository/v2/updRepository', async c => {
      const { repositoryId: id, ...form } = await body(c, changedArticle)
      return change(c, () => publishing.save(c.get('user'), 'article', form, { id }))
    })
    .delete('/repository/v2/delRepository/:ids', c =>
      change(c, () => publishing.remove(c.get('user'), idsOf(c))),
    )
    .put('/repository/v2/bulkSharing/:ids', c => change(c, () => publishing.share(c.get('user'), idsOf(c))))
    .put('/repository/v2/pass/:id', async c => {
      const { round } = await body(c, decision)
      const [user, id] = [c.get('user'), c.req.param('id')]
      return change(c, () => publishing.decide(user, id, { decision: 'passed', round }))
    })
    .post('/repository/v2/reject', async c => {
      const { repositoryId, round, auditRemark: remark } = await body(c, rejection)
      return change(c, () =>
        publishing.decide(c.get('user'), repositoryId, { decision: 'rejected', round, remark }),
      )
    })

  // Knowledge spaces

  return app
    .get('/smarkSpace/list', c => ok(c, articles.spacesOf(c.get('user'), query(c, spacesQuery))))
    .post('/smarkSpace/queryList', async c =>
      ok(c, articles.list(c.get('user'), 'space article', await body(c, spaceArticlesQuery))),
    )
    .get('/smarkSpace/spaceTypeTree/:id', c =>
      ok(c, articles.typeTree(c.get('user'), 'space article', c.req.param('id'))),
    )
    .post('/smarkSpace/repositoryTypeByName', async c => {
      const { spaceId, typeName } = await body(c, spaceTypeQuery)
      return ok(c, articles.searchTypes(c.get('user'), 'space article', typeName, spaceId))
    })
    .post('/smarkSpace/addRepository', async c => {
      const { spaceId, ...form } = await body(c, newSpaceArticle)
      return change(c, () => publishing.save(c.get('user'), 'space article', form, { spaceId }), {
        onResubmit: id => publishing.resubmit(c.get('user'), 'space article', form, { id, spaceId }),
      })
    })
    .put('/smarkSpace/updRepository', async c => {
      const { spaceId, repositoryId: id, ...form } = await body(c, changedSpaceArticle)
      return change(c, () => publishing.save(c.get('user'), 'space article', form, { id, spaceId }))
    })
}

/** Public pages of articles, for people who have a link but no account. */
export function pages(services: Services) {
  const articles = articlesOf(services)
  return new Hono().get('/publicDetails', c => {
    const article = articles.access.findPublic(c.req.query('id') ?? '')
    return writtenPage(c, article && articlePage(article, services.people.nameOf(article.createId)))
  })
}

export const companyMigrations = { 'knowledge base': seedKnowledge }
