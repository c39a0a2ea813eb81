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
import { membersOnly } from './answers'
import { Refused } from './refused'
import { bringsFile } from './repeats'
import type { CompanyEnv } from './services'

/** A file that came with a request and lies in the folder of the uploaded files. */
export interface Upload {
  /** The stored path, with a "/" before it: the app shows it after `urlPrefix` or the store of pictures. */
  path: string
  /** As the user's phone names it. */
  name: string
  /** Bytes. */
  size: number
  /** The other fields of the form. */
  fields: Record<string, string>
}

/** Phones give up after a minute without progress. */
const longestSilence = 2 * 60_000

const largestFile = 2048 * 1024 * 1024
const largeFile = '文件超过2048M'
/** Bytes of a field beside the file, such as its name. They lie in the memory until the file has come. */
const longestField = 4096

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

/** "_800x600": the app keeps a picture's place free before it has loaded. */
async function sizeMark(file: string) {
  try {
    const { width, height, orientation = 1 } = await imageSizeFromFile(file)
    return orientation > 4 ? `_${height}x${width}` : `_${width}x${height}`
  } catch {
    return ''
  }
}

/** Stands before the handler of each route that calls `receiveFile`: requests to all others have to be small. */
export const takesFile: MiddlewareHandler<CompanyEnv> = (c, next) => membersOnly(c, next)

const partialEnding = '.part'

/** Removes what was still coming in when the server ended. */
export function removePartial(files: string) {
  for (const name of readdirSync(files)) if (name.endsWith(partialEnding)) rmSync(join(files, name))
}

/** The names in a folder reach the disk, as `flush` does it for what is in its files. */
async function writeDown(folder: string) {
  const names = await open(folder)
  await names.sync().finally(() => names.close())
}

/**
 * Writes the form's one file to the disk as it comes in. Pictures and players send no token when they load
 * it, so its name is one that nobody can guess; nothing of the sender's name but a known extension is in it.
 * `onBytes` hears how much has come.
 */
export async function receiveFile(
  c: Context,
  { files }: { files: string },
  onBytes?: (size: number, name: string) => void,
): Promise<Upload> {
  if (!bringsFile(c) || !c.req.raw.body) throw new Refused('请选择文件')

  const id = randomBytes(16).toString('hex')
  const partial = join(files, id + partialEnding)
  const fields: Record<string, string> = {}
  let name: string | undefined
  let size = 0
  let tooLarge = false
  let tooLong = false
  let written: Promise<void> | undefined
  const silence = new AbortController()
  const patience = setTimeout(() => silence.abort(), longestSilence)
  try {
    const form = busboy({
      headers: { 'content-type': c.req.header('Content-Type') },
      defParamCharset: 'utf8',
      limits: { files: 1, fileSize: largestFile, fields: 50, fieldSize: longestField },
    })
    form.on('field', (field, value, { valueTruncated }) => {
      fields[field] = value
      tooLong ||= valueTruncated
    })
    form.on('file', (_, content, info) => {
      name = info.filename ?? ''
      content.on('data', (chunk: Buffer) => {
        size += chunk.length
        patience.refresh()
        onBytes?.(size, info.filename ?? '')
      })
      content.on('limit', () => (tooLarge = true))
      written = pipeline(content, createWriteStream(partial, { flush: true }))
      written.catch(() => {})
    })
    await pipeline(Readable.fromWeb(c.req.raw.body as ReadableStream), form, { signal: silence.signal })
    await written
    if (tooLarge) throw new Refused(largeFile)
    if (tooLong) throw new Refused('内容过长，请删减后重试')
    if (name === undefined) throw new Refused('请选择文件')

    const extension = extensionOf(name)
    const mark = pictures.includes(extension) ? await sizeMark(partial) : ''
    const stored = `${id}${mark}${extension && `.${extension}`}`
    await rename(partial, join(files, stored))
    await writeDown(files)
    return { path: `/files/${stored}`, name, size, fields }
  } catch (error) {
    await written?.catch(() => {})
    await rm(partial, { force: true })
    if (error instanceof Refused) throw error
    console.error('An upload broke off', error)
    throw new Refused('上传失败，请重试！')
  } finally {
    clearTimeout(patience)
  }
}
