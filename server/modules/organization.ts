import { createHash } from 'node:crypto'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import { Hono } from 'hono'
import { ok } from '../http/responses'
import { foundUser, type People } from '../people'
import type { RouteEnv, Services } from '../services'

const compress = promisify(gzip)

export { migrations } from '../leavers'

/** For 2,000 people, the organization tree has 750 KB, and a tenth of that if compressed. */
async function createTreeResponse(people: People, companyId: string) {
  await people.preloadTree(companyId)
  const text = JSON.stringify({ code: 1000, msg: '操作成功', data: people.tree(companyId) })
  const etag = `"${createHash('sha256').update(text).digest('base64url')}"`
  return { text, etag, compressed: new Uint8Array(await compress(text)) }
}

export function routes({ people, sessions }: Services) {
  /** Cached by company until the data of people changes. */
  let trees = new Map<string, ReturnType<typeof createTreeResponse>>()
  let changes = -1

  function treeOf(companyId: string) {
    if (changes !== people.changes) trees = new Map()
    changes = people.changes
    const tree = trees.get(companyId) ?? createTreeResponse(people, companyId)
    trees.set(companyId, tree)
    return tree
  }

  return new Hono<RouteEnv>()
    .get('/todos/v1/organizing', async c => {
      const { userId, companyId } = c.get('user')
      if (!people.isColleague(userId, companyId))
        return ok(c, people.visitorTree(userId, sessions.isGuest(sessions.idOf(c.get('token')))))
      const { text, etag, compressed } = await treeOf(companyId)
      c.header('ETag', etag)
      // Phones cache the response, but ask each time whether it has changed.
      c.header('Cache-Control', 'private, no-cache')
      c.header('Vary', 'Accept-Encoding', { append: true })
      if (c.req.header('If-None-Match') === etag) return c.body(null, 304)
      c.header('Content-Type', 'application/json')
      if (!c.req.header('Accept-Encoding')?.includes('gzip')) return c.body(text)
      c.header('Content-Encoding', 'gzip')
      return c.body(compressed)
    })
    .get('/todos/v1/getJobPersonnelList', c => {
      const { userId } = c.get('user')
      return ok(c, {
        superiorPersonnel: people.superiorsOf(userId).map(foundUser),
        subordinateStaff: people.subordinatesOf(userId).map(foundUser),
        defaultPersonnel: [],
      })
    })
}
