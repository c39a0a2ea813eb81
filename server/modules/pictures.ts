import { Hono } from 'hono'
import { pictures } from '../../src/app/pictureTable'
import { appIcons, designs } from '../pictures/designs'
import { draw, type Design } from '../pictures/draw'

/** The object id in each picture's address names it; folder and file name only read well. */
function byObjectId() {
  const found = new Map<string, Design>()
  const idOf = (path: string) => path.split('/').at(-2)!
  for (const [group, entries] of Object.entries(pictures(idOf)))
    for (const [key, id] of Object.entries(entries))
      found.set(id, (designs as Record<string, Record<string, Design>>)[group][key])
  return found
}

/** The store of the app's fixed pictures. They are drawn when first asked for. */
export function pages() {
  const stored = byObjectId()
  const drawn = new Map<Design, string>()

  const answer = (design: Design | undefined) => {
    if (!design) return new Response('图片不存在', { status: 404 })
    if (!drawn.has(design)) drawn.set(design, draw(design))
    return new Response(drawn.get(design), {
      headers: { 'Content-Type': 'image/svg+xml', 'Cache-Control': 'public, max-age=604800' },
    })
  }

  const store = new Hono().get('/oss/icon/:file{.+}', c => {
    const name = c.req.param('file').replace(/^app\/|\.\w+$/g, '')
    return answer(Object.hasOwn(appIcons, name) ? appIcons[name] : undefined)
  })
  for (const folder of ['oss', 'repository', 'jod'])
    store.get(`/${folder}/:path{.+}/:id{\\d{18}}/:file`, c => answer(stored.get(c.req.param('id'))))
  return store
}
