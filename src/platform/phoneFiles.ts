import { FileTransfer } from '@capacitor/file-transfer'
import { FileViewer } from '@capacitor/file-viewer'
import { Directory, Filesystem } from '@capacitor/filesystem'
import { randomId } from './randomId'
import { isInUserData } from './storage'

export interface TransferOptions {
  headers?: Record<string, string>
  /** From 0 to 1. */
  onProgress?: (part: number) => void
  /** Aborting it ends the transfer, which then fails with an "AbortError". */
  signal?: AbortSignal
}

const directory = Directory.Data
/** The file that was fetched last, in a folder of its own. */
const downloads = 'downloads'
let fetched = ''
/** Files that the user keeps, each in a folder of its own. */
const kept = 'kept'

const remove = (path: string) =>
  Filesystem.rmdir({ directory, path, recursive: true }).catch(() => {
    // There was none.
  })

/** Takes away the kept files that nobody's list names. */
async function removeUnlisted() {
  const { files } = await Filesystem.readdir({ directory, path: kept }).catch(() => ({ files: [] }))
  const unlisted = files.filter(({ name }) => !isInUserData(name))
  await Promise.all(unlisted.map(({ name }) => remove(`${kept}/${name}`)))
}

export const removeAll = () => Promise.all([remove(downloads), removeUnlisted()])

/** Where a file lies on the disk. An update of the app can move it: what is kept is known by its path. */
const uriOf = async (path: string) => (await Filesystem.getUri({ directory, path })).uri

/** Fetches a file into a new folder and yields its path. */
async function fetchInto(
  folder: string,
  url: string,
  name: string,
  { headers, onProgress, signal }: TransferOptions = {},
) {
  await Filesystem.mkdir({ directory, path: folder, recursive: true })
  const path = `${folder}/${name.replace(/[/\\]/g, '_')}`
  const uri = await uriOf(path)
  const listener = await FileTransfer.addListener('progress', progress => {
    if (progress.url === url && progress.lengthComputable)
      onProgress?.(progress.bytes / progress.contentLength)
  })
  const stopped = new Promise<never>((_, reject) =>
    signal?.addEventListener('abort', () => reject(new DOMException('已取消', 'AbortError'))),
  )
  const whole = FileTransfer.downloadFile({ url, path: uri, headers, progress: true })
  try {
    await Promise.race([whole, stopped])
    return path
  } catch (error) {
    // The phone can't stop a transfer: the file is removed once it has come.
    void whole.catch(() => {}).then(() => remove(folder))
    throw error
  } finally {
    await listener.remove()
  }
}

export async function download(url: string, name: string, options?: TransferOptions) {
  await remove(downloads)
  fetched = await fetchInto(`${downloads}/${Date.now()}`, url, name, options)
}

/** Where the file lies that `download` has fetched. */
export const downloadedFile = () => uriOf(fetched)

/** What the phone's viewer refuses, by its code. Its own texts are English. */
const refusals: Record<string, string> = {
  'OS-PLUG-FLVW-0004': '文件不存在',
  'OS-PLUG-FLVW-0010': '手机上没有能打开该文件的应用',
}

export async function open(path = fetched) {
  try {
    await FileViewer.openDocumentFromLocalPath({ path: await uriOf(path) })
  } catch (error) {
    throw new Error(refusals[(error as { code: string }).code] ?? '文件无法打开', { cause: error })
  }
}

/** What had come halfway when the app was closed goes before the first download of its next run. */
let tidied: Promise<void> | undefined

export async function save(url: string, name: string, options?: TransferOptions) {
  await (tidied ??= removeUnlisted())
  const path = await fetchInto(`${kept}/${randomId()}`, url, name, options)
  const { size } = await Filesystem.stat({ directory, path })
  return { path, size }
}

/** Takes away a kept file with its folder. */
export const deleteSaved = (path: string) => remove(path.slice(0, path.lastIndexOf('/')))
