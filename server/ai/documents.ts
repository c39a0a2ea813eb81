import { execFile } from 'node:child_process'
import { readFile, stat } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import { lookup } from 'mrmime'
import { decodeText } from '../../src/platform/textEncoding'
import type { SearchResultOfKind } from '../search'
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
/** Characters, or bytes of a plain text, that are read of a document. */
const longestText = 1_000_000
const pictures = ['.jpg', '.jpeg', '.png', '.bmp', '.webp']
const plainTexts = ['.txt', '.md', '.csv', '.json']
const officeFiles = ['.docx', '.xlsx', '.pptx', '.odt', '.ods', '.odp', '.pdf']

/** Some PDF files write characters as the radicals of others, which look the same and are not found. */
const withPlainCharacters = (text: string) =>
  text.replace(/[\u2e80-\u2fdf]/g, character => character.normalize('NFKC'))

const officeReader = fileURLToPath(new URL('officeReader.mjs', import.meta.url))
/** In a process of its own: a large sheet takes seconds, and memory that a thread would not give back. */
async function readOffice(file: string, patience: number) {
  const { stdout } = await promisify(execFile)(process.execPath, [officeReader, file, String(longestText)], {
    timeout: patience,
    killSignal: 'SIGKILL',
    maxBuffer: 4 * longestText,
  })
  return stdout
}

let last: Promise<unknown> = Promise.resolve()
/** One document after the other: several large ones would fill the memory. */
function readInTurn(file: string, patience: number) {
  const text = last.then(() => readOffice(file, patience))
  last = text.catch(() => undefined)
  return text
}

/** Reads a file of this server's own store. Nothing is fetched from elsewhere. */
export async function readAttachment(
  path: string,
  name: string,
  { filesFolder }: Pick<Services, 'filesFolder'>,
  patience = 30_000,
) {
  const file = join(filesFolder, basename(path))
  const extension = extname(file).toLowerCase()
  const attachment: Attachment = { name }
  try {
    if ((await stat(file)).size > largestFile) return attachment
    if (pictures.includes(extension))
      attachment.picture = `data:${lookup(extension)};base64,${await readFile(file, 'base64')}`
    else if (plainTexts.includes(extension))
      attachment.text = decodeText((await readFile(file)).subarray(0, longestText)).trim()
    else if (officeFiles.includes(extension))
      attachment.text = withPlainCharacters(await readInTurn(file, patience)).trim()
  } catch (error) {
    console.error('A document could not be read', error)
  }
  return attachment
}

/** Puts the words of the first found documents to where they lie: an answer can rest on them. */
export async function addDocumentTexts(finds: SearchResultOfKind[], services: Pick<Services, 'filesFolder'>) {
  const documents = finds.filter(({ file = '' }) =>
    [...plainTexts, ...officeFiles].includes(extname(file).toLowerCase()),
  )
  await Promise.all(
    documents.slice(0, 3).map(async find => {
      const { text } = await readAttachment(find.file!, find.title, services, 5000)
      if (text) find.content += `\n\n${text}`
    }),
  )
}
