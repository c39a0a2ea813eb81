import { FileTransfer } from '@capacitor/file-transfer'
import { FileViewer } from '@capacitor/file-viewer'
import { Directory, Filesystem } from '@capacitor/filesystem'

export interface TransferOptions {
  headers?: Record<string, string>
  /** From 0 to 1. */
  onProgress?: (part: number) => void
  /** Aborting it ends the transfer, which then fails with an "AbortError". */
  signal?: AbortSignal
}

/** Where the phone's disk holds the file that was fetched last, in a folder of its own. */
const directory = Directory.Data
const downloads = 'downloads'
let fetched = ''

const remove = (path: string) =>
  Filesystem.rmdir({ directory, path, recursive: true }).catch(() => {
    // There was none.
  })
export const removeAll = () => remove(downloads)

export async function download(
  url: string,
  name: string,
  { headers, onProgress, signal }: TransferOptions = {},
) {
  await removeAll()
  const folder = `${downloads}/${Date.now()}`
  await Filesystem.mkdir({ directory, path: folder, recursive: true })
  const { uri } = await Filesystem.getUri({ directory, path: `${folder}/${name.replace(/[/\\]/g, '_')}` })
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
    fetched = uri
  } catch (error) {
    // The phone can't stop a transfer: the file is removed once it has come.
    void whole.catch(() => {}).then(() => remove(folder))
    throw error
  } finally {
    await listener.remove()
  }
}

export const open = () => FileViewer.openDocumentFromLocalPath({ path: fetched })
