import { Hono } from 'hono'
import { body, change, validate, ok, query } from '../http/responses'
import { batchIds } from '../http/fields'
import { industries } from '../dictionaries/dictionaries'
import { articlesOf } from '../knowledge/articles'
import { expertsOf } from '../knowledge/experts'
import { publishingOf } from '../knowledge/publishing'
import {
  changedClass,
  classesQuery,
  expertQuery,
  expertsQuery,
  follow,
  followsQuery,
  newClass,
  permissions,
  profile,
  worksQuery,
} from '../knowledge/requests'
import { seedAuditCards, seedClasses, seedClassTypes } from '../knowledge/seed'
import type { RouteEnv, Services } from '../services'

/** Online classes, which can be open to other companies. Routes shared with articles are in `knowledge.ts`. */
export function routes(services: Services) {
  const articles = articlesOf(services)
  const publishing = publishingOf(services)
  const experts = expertsOf(services)

  return (
    new Hono<RouteEnv>()
      .post('/university/queryList', async c =>
        ok(c, articles.list(c.get('user'), 'class', await body(c, classesQuery))),
      )
      .post('/university/getTitleList', async c =>
        ok(c, articles.titles(c.get('user'), 'class', await body(c, classesQuery))),
      )
      .get('/university/universityTypeIndustryTree', c => ok(c, industries))
      // `isShield` has no effect: no type is hidden.
      .get('/university/universityTypeTree/:isShield', c => ok(c, articles.typeTree(c.get('user'), 'class')))
      .post('/university/addUniversity', async c => {
        const form = await body(c, newClass)
        return change(c, () => publishing.save(c.get('user'), 'class', form), {
          onResubmit: id => publishing.resubmit(c.get('user'), 'class', form, { id }),
        })
      })
      .put('/university/updUniversity', async c => {
        const { universityId: id, ...form } = await body(c, changedClass)
        return change(c, () => publishing.save(c.get('user'), 'class', form, { id }))
      })
      .post('/university/universityPermissionsEdit', async c => {
        const { universityId, type, companyIds, userIds } = await body(c, permissions)
        const readers = type === 2 ? companyIds : userIds
        return change(c, () => publishing.setReaders(c.get('user'), universityId, type, readers))
      })
      .delete('/university/delUniversity/:ids', c =>
        change(c, () => publishing.remove(c.get('user'), validate(c.req.param('ids'), batchIds))),
      )
      .post('/university/pageMyPost', async c =>
        ok(c, articles.works(c.get('user'), await body(c, worksQuery))),
      )
      .get('/university/myPostTotal', c =>
        ok(c, articles.workCounts(c.get('user'), query(c, expertQuery).userId)),
      )

      .post('/universityExpert/queryExpertList', async c =>
        ok(c, experts.list(c.get('user'), await body(c, expertsQuery))),
      )
      .get('/universityExpert/queryConcernList', c =>
        ok(c, experts.listFollows(c.get('user'), query(c, followsQuery))),
      )
      .post('/universityExpert/queryExpertUser', c =>
        ok(c, experts.get(c.get('user'), query(c, expertQuery).userId)),
      )
      .post('/universityExpert/concern', async c => {
        const { beFollowedUserId } = await body(c, follow)
        return change(c, () => experts.follow(c.get('user'), beFollowedUserId))
      })
      .post('/universityExpert/cancelConcern', async c => {
        const { beFollowedUserId } = await body(c, follow)
        return change(c, () => experts.unfollow(c.get('user'), beFollowedUserId))
      })
      .post('/universityExpert/expertUserEdit', async c => {
        const form = await body(c, profile)
        return change(c, () => experts.edit(c.get('user'), form))
      })
  )
}

export const migrations = { 'types of classes': seedClassTypes }
export const companyMigrations = {
  'class samples': seedClasses,
  // Created after the reminders of sample tasks, since chats show messages in the order of insertion.
  'audit card samples': seedAuditCards,
}
