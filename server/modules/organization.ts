import { createHash } from 'node:crypto'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import { Hono } from 'hono'
import { ok } from '../http/responses'
import { foundUser, type People } from '../people'
import type { RouteEnv, Services } from '../services'

const pack = promisify(gzip)

export { migrations } from '../leavers'

/** The answer with a company's tree: half a megabyte for thousands of people, a tenth of it on the line. */
async function treeAnswer(people: People, companyId: string) {
  await people.preloadTree(companyId)
  const text = JSON.stringify({ code: 1000, msg: '操作成功', data: people.tree(companyId) })
  const tag = `"${createHash('sha256').update(text).digest('base64url')}"`
  return { text, tag, packed: new Uint8Array(await pack(text)) }
}

/** Who works in the caller's company. */
export function routes({ people }: Services) {
  /** By company, until somebody changes. */
  let trees = new Map<string, ReturnType<typeof treeAnswer>>()
  let changes = -1

  function treeOf(companyId: string) {
    if (changes !== people.changes) trees = new Map()
    changes = people.changes
    const tree = trees.get(companyId) ?? treeAnswer(people, companyId)
    trees.set(companyId, tree)
    return tree
  }

  return new Hono<RouteEnv>()
    .get('/todos/v1/organizing', async c => {
      const { userId, companyId } = c.get('user')
      if (!people.isColleague(userId, companyId)) return ok(c, people.visitorTree(userId))
      const { text, tag, packed } = await treeOf(companyId)
      c.header('ETag', tag)
      // Phones keep it, and ask each time whether it still holds.
      c.header('Cache-Control', 'private, no-cache')
      c.header('Vary', 'Accept-Encoding', { append: true })
      if (c.req.header('If-None-Match') === tag) return c.body(null, 304)
      c.header('Content-Type', 'application/json')
      if (!c.req.header('Accept-Encoding')?.includes('gzip')) return c.body(text)
      c.header('Content-Encoding', 'gzip')
      return c.body(packed)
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
