import { Hono } from 'hono'
import { z } from 'zod'
import { body, change, ok, query } from '../http/responses'
import { circleOf } from '../circle/circle'
import { postForm, postQuery, postsQuery } from '../circle/requests'
import { seedCircle } from '../circle/seed'
import { id } from '../http/fields'
import type { RouteEnv, Services } from '../services'

/** The business circle, where people of all companies publish posts. */
export function routes(services: Services) {
  const circle = circleOf(services)
  return new Hono<RouteEnv>()
    .post('/businessCircle/queryList', async c =>
      ok(c, circle.list(c.get('user'), await body(c, postsQuery))),
    )
    .get('/businessCircle/getDetailById/:id', c => {
      const { viewTime } = query(c, postQuery)
      return change(c, () => circle.open(c.get('user'), c.req.param('id'), viewTime), {
        isMinor: true,
        isReading: true,
      })
    })
    .post('/businessCircle/add', async c => {
      const post = await body(c, postForm)
      return change(c, () => circle.add(c.get('user'), post), {
        onResubmit: id => circle.resubmit(c.get('user'), id, post),
      })
    })
    .delete('/businessCircle/delete/:id', c =>
      change(c, () => circle.remove(c.get('user'), c.req.param('id'))),
    )
    .post('/circleLike/v1/clickop', async c => {
      const { businessId } = await body(c, z.object({ businessId: id }))
      return change(c, () => circle.mark(c.get('user'), 'likes', businessId))
    })
    .delete('/circleLike/v1/unlike/:id', c =>
      change(c, () => circle.unmark(c.get('user'), 'likes', c.req.param('id'))),
    )
    .get('/circleLike/v1/likeUserInfo/:id', c =>
      ok(c, circle.markedBy(c.get('user'), 'likes', c.req.param('id'))),
    )
    .post('/businessCircle/addCollect/:id', c =>
      change(c, () => circle.mark(c.get('user'), 'collections', c.req.param('id'))),
    )
    .delete('/businessCircle/cancelCollect/:id', c =>
      change(c, () => circle.unmark(c.get('user'), 'collections', c.req.param('id'))),
    )
    .get('/businessCircle/collectUserInfo/:id', c =>
      ok(c, circle.markedBy(c.get('user'), 'collections', c.req.param('id'))),
    )
}

export const companyMigrations = { 'circle samples': seedCircle }
