import { open, rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { serveStatic } from '@hono/node-server/serve-static'
import { Hono } from 'hono'
import { lookup } from 'mrmime'
import { isHarmless } from '../../src/platform/isHarmless'
import { detectEncoding, encodingSampleSize } from '../../src/platform/textEncoding'
import { change } from '../http/responses'
import type { RouteEnv, Services } from '../services'
import { receiveFile, takesFile } from '../http/uploads'

export const routes = (services: Services) =>
  new Hono<RouteEnv>().post('/storage/v1/uploadAvatar', takesFile, async c => {
    const { path } = await receiveFile(c, services)
    try {
      return change(c, () => path, { isMinor: true })
    } catch (error) {
      // Otherwise a file that has filled the disk would keep it full.
      await rm(join(services.filesFolder, basename(path)), { force: true })
      throw error
    }
  })

/** For text files, the type includes the encoding. */
async function contentTypeOf(path: string) {
  const type = lookup(path) ?? 'application/octet-stream'
  if (type !== 'text/plain') return type
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(encodingSampleSize), 0, encodingSampleSize, 0)
    return `${type}; charset=${detectEncoding(buffer.subarray(0, bytesRead))}`
  } finally {
    await file.close()
  }
}

const storedName = /^[0-9a-f]{32}(_\d+x\d+)?(\.\w+)?$/

export const pages = ({ filesFolder }: Services) =>
  new Hono()
    // `shownName` is the file's original name.
    .use('/files/:name/:shownName?', async (c, next) =>
      storedName.test(c.req.param('name')) ? next() : c.text('文件不存在', 404),
    )
    .get(
      '/files/:name/:shownName?',
      (c, next) =>
        serveStatic({
          root: filesFolder,
          // `serveStatic` doesn't find files if `shownName` contains a "," or "%".
          path: c.req.param('name'),
          async onFound(path, c) {
            const type = await contentTypeOf(path)
            c.header('Content-Type', type)
            // Pages can show pictures in spite of `attachment`.
            c.header('Content-Disposition', isHarmless(type) ? 'inline' : 'attachment')
            c.header('Accept-Ranges', 'bytes')
            c.header('Cache-Control', 'private, max-age=31536000, immutable')
          },
        })(c, next),
      c => c.text('文件不存在', 404),
    )
