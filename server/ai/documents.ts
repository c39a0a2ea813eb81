import { readFile, stat } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { lookup } from 'mrmime'
import { parseOfficeAsync } from 'officeparser'
import type { Services } from '../services'

/** A file that came with a question, as far as it could be read. */
export interface Attachment {
  name: string
  /** The words of a document. */
  text?: string
  /** A picture as a data address: only a model can read it. */
  picture?: string
}

const largestFile = 20 * 1024 * 1024
const pictures = ['.jpg', '.jpeg', '.png', '.bmp', '.webp']
const plainTexts = ['.txt', '.md', '.csv', '.json']

/** Old text files are written in the signs of mainland China. */
function decode(content: Buffer) {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(content)
  } catch {
    return new TextDecoder('gb18030').decode(content)
  }
}

/** Some PDF files write signs as the parts of others, which look the same and are not found. */
const withPlainSigns = (text: string) => text.replace(/[\u2e80-\u2fdf]/g, sign => sign.normalize('NFKC'))

/** Reads a file of this server's own store. Nothing is fetched from elsewhere. */
export async function readAttachment(path: string, name: string, { files }: Pick<Services, 'files'>) {
  const file = join(files, basename(path))
  const extension = extname(file).toLowerCase()
  const attachment: Attachment = { name }
  try {
    if ((await stat(file)).size > largestFile) return attachment
    const content = await readFile(file)
    if (pictures.includes(extension))
      attachment.picture = `data:${lookup(extension)};base64,${content.toString('base64')}`
    else if (plainTexts.includes(extension)) attachment.text = decode(content).trim()
    else attachment.text = withPlainSigns(await parseOfficeAsync(content)).trim()
  } catch (error) {
    console.error('A document could not be read', error)
  }
  return attachment
}
