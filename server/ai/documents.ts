import { execFile } from 'node:child_process'
import { readFile, stat } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import { lookup } from 'mrmime'
import { decodeText } from '../../src/platform/textEncoding'
import type { SearchResultOfKind } from '../search'
import type { Services } from '../services'

/** A file that came with a question. `text` and `picture` are missing if it can't be read. */
export interface Attachment {
  name: string
  text?: string
  /** A data URL for the AI model. */
  picture?: string
}

const maxFileSize = 20 * 1024 * 1024
/** In characters for documents, in bytes for plain text files. */
const maxTextLength = 1_000_000
const pictureExtensions = ['.jpg', '.jpeg', '.png', '.bmp', '.webp']
const textExtensions = ['.txt', '.md', '.csv', '.json']
const officeExtensions = ['.docx', '.xlsx', '.pptx', '.odt', '.ods', '.odp', '.pdf']

/**
 * Some PDF files contain Unicode radicals instead of the Chinese characters that look the same. Searches wouldn't
 * find these words.
 */
const withPlainCharacters = (text: string) =>
  text.replace(/[\u2e80-\u2fdf]/g, character => character.normalize('NFKC'))

const officeReader = fileURLToPath(new URL('officeReader.mjs', import.meta.url))
/** Runs in a process of its own: a large spreadsheet takes seconds, and memory that a thread would not release. */
async function readOffice(file: string, timeout: number) {
  const { stdout } = await promisify(execFile)(
    process.execPath,
    [officeReader, file, String(maxTextLength)],
    {
      timeout,
      killSignal: 'SIGKILL',
      maxBuffer: 4 * maxTextLength,
    },
  )
  return stdout
}

let lastRead: Promise<unknown> = Promise.resolve()
/** Reads one document at a time, since several large ones would fill the memory. */
function readInTurn(file: string, timeout: number) {
  const text = lastRead.then(() => readOffice(file, timeout))
  lastRead = text.catch(() => undefined)
  return text
}

/** Reads a file in the server's own storage. Nothing is downloaded. */
export async function readAttachment(
  path: string,
  name: string,
  { filesFolder }: Pick<Services, 'filesFolder'>,
  timeout = 30_000,
) {
  const file = join(filesFolder, basename(path))
  const extension = extname(file).toLowerCase()
  const attachment: Attachment = { name }
  try {
    if ((await stat(file)).size > maxFileSize) return attachment
    if (pictureExtensions.includes(extension))
      attachment.picture = `data:${lookup(extension)};base64,${await readFile(file, 'base64')}`
    else if (textExtensions.includes(extension))
      attachment.text = decodeText((await readFile(file)).subarray(0, maxTextLength)).trim()
    else if (officeExtensions.includes(extension))
      attachment.text = withPlainCharacters(await readInTurn(file, timeout)).trim()
  } catch (error) {
    console.error('A document could not be read', error)
  }
  return attachment
}

/** Adds the texts of the first three documents to the search results, so that an answer can use them. */
export async function addDocumentTexts(finds: SearchResultOfKind[], services: Pick<Services, 'filesFolder'>) {
  const documents = finds.filter(({ file = '' }) =>
    [...textExtensions, ...officeExtensions].includes(extname(file).toLowerCase()),
  )
  await Promise.all(
    documents.slice(0, 3).map(async find => {
      const { text } = await readAttachment(find.file!, find.title, services, 5000)
      if (text) find.content += `\n\n${text}`
    }),
  )
}
