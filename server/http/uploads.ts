import { randomBytes } from 'node:crypto'
import { createWriteStream, readdirSync, rmSync } from 'node:fs'
import { open, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { ReadableStream } from 'node:stream/web'
import busboy from 'busboy'
import type { Context, MiddlewareHandler } from 'hono'
import { imageSizeFromFile } from 'image-size/fromFile'
import { membersOnly } from './responses'
import { Refused } from './refused'
import { isMultipart } from './idempotency'
import type { RouteEnv } from '../services'

export interface Upload {
  /** Path of the stored file, with a leading "/". */
  path: string
  /** The file's name on the user's phone. */
  name: string
  /** In bytes. */
  size: number
  /** The other fields of the form. */
  fields: Record<string, string>
}

/** How long an upload may stall, in ms. Phones give up after a minute. */
const stallTimeout = 2 * 60_000

const maxFileSize = 2048 * 1024 * 1024
const tooLargeMessage = '文件超过2048M'
/**
 * Maximum size of a field beside the file, such as its name, in bytes. Fields are kept in memory until the file has
 * arrived.
 */
const maxFieldSize = 4096

const pictures = 'jpg jpeg png gif webp bmp svg heic tif tiff'.split(' ')
const keptExtensions = new Set([
  ...pictures,
  ...'mp4 mov m4v webm avi mkv wmv flv mpg mpeg rmvb mp3 m4a aac wav ogg amr wma flac'.split(' '),
  ...'pdf doc docx xls xlsx xlsm csv ppt pptx wps et dps txt md rtf json xml html htm'.split(' '),
  ...'zip rar 7z tar gz psd ai dwg dxf apk'.split(' '),
])

const extensionOf = (name: string) => {
  const extension = /\.(\w+)$/.exec(name)?.[1].toLowerCase() ?? ''
  return keptExtensions.has(extension) ? extension : ''
}

/** Returns a suffix such as "_800x600", by which the app reserves the space of a picture. */
async function sizeSuffix(path: string) {
  try {
    const { width, height, orientation = 1 } = await imageSizeFromFile(path)
    return orientation > 4 ? `_${height}x${width}` : `_${width}x${height}`
  } catch {
    return ''
  }
}

/** Required before each handler that calls `receiveFile`, since all other routes have a size limit. */
export const takesFile: MiddlewareHandler<RouteEnv> = (c, next) => membersOnly(c, next)

const partialSuffix = '.part'

/** Removes uploads that were unfinished when the server stopped. */
export function removePartialUploads(filesFolder: string) {
  for (const name of readdirSync(filesFolder))
    if (name.endsWith(partialSuffix)) rmSync(join(filesFolder, name))
}

/** Makes new file names in a folder survive a power failure (fsync). */
async function syncFolder(folder: string) {
  const handle = await open(folder)
  await handle.sync().finally(() => handle.close())
}

/**
 * Streams the one file of a form to the disk. Pictures and players load files without a token, so the name has to be
 * impossible to guess: only a known extension remains of the original. `onBytes` gets the size received so far.
 */
export async function receiveFile(
  c: Context,
  { filesFolder }: { filesFolder: string },
  onBytes?: (size: number, name: string) => void,
): Promise<Upload> {
  if (!isMultipart(c) || !c.req.raw.body) throw new Refused('请选择文件')

  const id = randomBytes(16).toString('hex')
  const partialPath = join(filesFolder, id + partialSuffix)
  const fields: Record<string, string> = {}
  let name: string | undefined
  let size = 0
  let isTooLarge = false
  let hasLongField = false
  let writePromise: Promise<void> | undefined
  const abort = new AbortController()
  const stallTimer = setTimeout(() => abort.abort(), stallTimeout)
  try {
    const form = busboy({
      headers: { 'content-type': c.req.header('Content-Type') },
      defParamCharset: 'utf8',
      limits: { files: 1, fileSize: maxFileSize, fields: 50, fieldSize: maxFieldSize },
    })
    form.on('field', (field, value, { valueTruncated }) => {
      fields[field] = value
      hasLongField ||= valueTruncated
    })
    form.on('file', (_, content, info) => {
      name = info.filename ?? ''
      content.on('data', (chunk: Buffer) => {
        size += chunk.length
        stallTimer.refresh()
        // An event handler can't throw its error to the caller.
        try {
          onBytes?.(size, info.filename ?? '')
        } catch (error) {
          abort.abort(error)
        }
      })
      content.on('limit', () => (isTooLarge = true))
      writePromise = pipeline(content, createWriteStream(partialPath, { flush: true }))
      // Ends the upload at once if the disk is full. Until the timeout, nobody else could save anything either.
      writePromise.catch(error => abort.abort(error))
    })
    await pipeline(Readable.fromWeb(c.req.raw.body as ReadableStream), form, { signal: abort.signal })
    await writePromise
    if (isTooLarge) throw new Refused(tooLargeMessage)
    if (hasLongField) throw new Refused('内容过长，请删减后重试')
    if (name === undefined) throw new Refused('请选择文件')

    const extension = extensionOf(name)
    const suffix = pictures.includes(extension) ? await sizeSuffix(partialPath) : ''
    const storedName = `${id}${suffix}${extension && `.${extension}`}`
    await rename(partialPath, join(filesFolder, storedName))
    await syncFolder(filesFolder)
    return { path: `/files/${storedName}`, name, size, fields }
  } catch (error) {
    await writePromise?.catch(() => {})
    await rm(partialPath, { force: true })
    if (error instanceof Refused) throw error
    console.error('An upload broke off', error)
    throw new Refused('上传失败，请重试！')
  } finally {
    clearTimeout(stallTimer)
  }
}
