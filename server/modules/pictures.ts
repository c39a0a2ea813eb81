import { Hono, type Handler } from 'hono'
import { pictures } from '../../src/app/files/pictureTable'
import { appIcons, pictureDesigns } from '../pictures/designs'
import { drawPicture, type Design } from '../pictures/drawPicture'

/** The object id in each picture's address names it; folder and file name only read well. */
function byObjectId() {
  const found = new Map<string, Design>()
  const idOf = (path: string) => path.split('/').at(-2)!
  for (const [group, entries] of Object.entries(pictures(idOf)))
    for (const [key, id] of Object.entries(entries))
      found.set(id, (pictureDesigns as Record<string, Record<string, Design>>)[group][key])
  return found
}

/** The store of the app's fixed pictures. They are drawn when first asked for. */
export function pages() {
  const stored = byObjectId()
  const drawn = new Map<Design, string>()

  const show = (find: (path: string) => Design | undefined): Handler => {
    return (c, next) => {
      const design = find(c.req.path)
      if (!design) return next()
      if (!drawn.has(design)) drawn.set(design, drawPicture(design))
      return c.body(drawn.get(design)!, 200, {
        'Content-Type': 'image/svg+xml',
        'Cache-Control': 'public, max-age=604800',
      })
    }
  }

  const named = show(path => {
    const name = path.replace(/^.*\/|\.\w+$/g, '')
    return Object.hasOwn(appIcons, name) ? appIcons[name] : undefined
  })
  const fixed = show(path => stored.get(path.split('/').at(-2)!))
  return new Hono()
    .get('/oss/icon/*', named)
    .get('/oss/clooud/*', fixed)
    .get('/repository/article/*', fixed)
    .get('/jod/file/*', fixed)
}
