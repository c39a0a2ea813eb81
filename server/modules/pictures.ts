import { Hono, type Handler } from 'hono'
import { pictures } from '../../src/app/files/pictureTable'
import { appIcons, pictureDesigns } from '../pictures/designs'
import { drawPicture, type Design } from '../pictures/drawPicture'

/** Indexes the pictures by id, which is the last folder of their address. */
function indexByObjectId() {
  const found = new Map<string, Design>()
  const idOf = (path: string) => path.split('/').at(-2)!
  for (const [group, entries] of Object.entries(pictures(idOf)))
    for (const [key, id] of Object.entries(entries))
      found.set(id, (pictureDesigns as Record<string, Record<string, Design>>)[group][key])
  return found
}

/** The app's fixed pictures. Each is drawn at its first request. */
export function pages() {
  const designsById = indexByObjectId()
  const cache = new Map<Design, string>()

  const serve = (find: (path: string) => Design | undefined): Handler => {
    return (c, next) => {
      const design = find(c.req.path)
      if (!design) return next()
      if (!cache.has(design)) cache.set(design, drawPicture(design))
      return c.body(cache.get(design)!, 200, {
        'Content-Type': 'image/svg+xml',
        'Cache-Control': 'public, max-age=604800',
      })
    }
  }

  const serveIcon = serve(path => {
    const name = path.replace(/^.*\/|\.\w+$/g, '')
    return Object.hasOwn(appIcons, name) ? appIcons[name] : undefined
  })
  const servePicture = serve(path => designsById.get(path.split('/').at(-2)!))
  return new Hono()
    .get('/oss/icon/*', serveIcon)
    .get('/oss/clooud/*', servePicture)
    .get('/repository/article/*', servePicture)
    .get('/jod/file/*', servePicture)
}
