import { FileTransfer } from '@capacitor/file-transfer'
import { FileViewer } from '@capacitor/file-viewer'
import { Directory, Filesystem } from '@capacitor/filesystem'
import { randomId } from './randomId'
import { isInUserData } from './storage'

export interface TransferOptions {
  headers?: Record<string, string>
  /** From 0 to 1. */
  onProgress?: (part: number) => void
  /** After an abort, the transfer rejects with an "AbortError". */
  signal?: AbortSignal
}

const directory = Directory.Data
/** Contains the latest downloaded file, in a subfolder. */
const downloadsFolder = 'downloads'
let downloadedPath = ''
/** Contains the files that users have saved, each in a subfolder. */
const savedFolder = 'kept'

const remove = (path: string) =>
  Filesystem.rmdir({ directory, path, recursive: true }).catch(() => {
    // The folder didn't exist.
  })

/** Deletes saved files that are no longer in any user's list. */
async function deleteUnusedFiles() {
  const { files } = await Filesystem.readdir({ directory, path: savedFolder }).catch(() => ({ files: [] }))
  const unused = files.filter(({ name }) => !isInUserData(name))
  await Promise.all(unused.map(({ name }) => remove(`${savedFolder}/${name}`)))
}

export const removeAll = () => Promise.all([remove(downloadsFolder), deleteUnusedFiles()])

/** Full path of a file. Updates of the app may change it, so only relative paths are stored. */
const uriOf = async (path: string) => (await Filesystem.getUri({ directory, path })).uri

/** Downloads a file into a new folder and returns its path. */
async function downloadInto(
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
  const aborted = new Promise<never>((_, reject) => {
    const cancel = () => reject(new DOMException('已取消', 'AbortError'))
    // The user may have cancelled before the listener was added.
    if (signal?.aborted) cancel()
    signal?.addEventListener('abort', cancel)
  })
  const transfer = FileTransfer.downloadFile({ url, path: uri, headers, progress: true })
  try {
    await Promise.race([transfer, aborted])
    return path
  } catch (error) {
    // Capacitor can't cancel a download, so the file is deleted when it is complete.
    void transfer.catch(() => {}).then(() => remove(folder))
    throw error
  } finally {
    await listener.remove()
  }
}

export async function download(url: string, name: string, options?: TransferOptions) {
  await remove(downloadsFolder)
  downloadedPath = await downloadInto(`${downloadsFolder}/${Date.now()}`, url, name, options)
}

/** Full path of the file that `download` has stored. */
export const downloadedFile = () => uriOf(downloadedPath)

/** Chinese messages for the file viewer's errors, by code. */
const viewerErrors: Record<string, string> = {
  'OS-PLUG-FLVW-0004': '文件不存在',
  'OS-PLUG-FLVW-0010': '手机上没有能打开该文件的应用',
}

export async function open(path = downloadedPath) {
  try {
    await FileViewer.openDocumentFromLocalPath({ path: await uriOf(path) })
  } catch (error) {
    throw new Error(viewerErrors[(error as { code: string }).code] ?? '文件无法打开', { cause: error })
  }
}

/** Deletes incomplete downloads of the app's last run. Runs once, before the first file is saved. */
let cleanup: Promise<void> | undefined

export async function save(url: string, name: string, options?: TransferOptions) {
  await (cleanup ??= deleteUnusedFiles())
  const path = await downloadInto(`${savedFolder}/${randomId()}`, url, name, options)
  const { size } = await Filesystem.stat({ directory, path })
  return { path, size }
}

export const deleteSaved = (path: string) => remove(path.slice(0, path.lastIndexOf('/')))
