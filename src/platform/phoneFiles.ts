import { FileTransfer } from '@capacitor/file-transfer'
import { FileViewer } from '@capacitor/file-viewer'
import { Directory, Filesystem } from '@capacitor/filesystem'
import type { TransferOptions } from './files'

/** Kept files in the shells, where they lie on the phone's disk. */
const directory = Directory.Data

const addressOf = async (path: string) => (await Filesystem.getUri({ directory, path })).uri

/** Yields the number of bytes. */
export async function download(url: string, path: string, { headers, onProgress, signal }: TransferOptions) {
  await Filesystem.mkdir({ directory, path: 'downloads', recursive: true }).catch(() => {})
  const listener = await FileTransfer.addListener('progress', progress => {
    if (progress.url === url && progress.lengthComputable)
      onProgress?.(progress.bytes / progress.contentLength)
  })
  // The phone goes on with it, but nobody waits any more.
  const stopped = new Promise<never>((_, reject) =>
    signal?.addEventListener('abort', () => reject(new DOMException('已取消', 'AbortError'))),
  )
  const whole = FileTransfer.downloadFile({ url, path: await addressOf(path), headers, progress: true })
  try {
    await Promise.race([whole, stopped])
  } finally {
    await listener.remove()
  }
  return (await Filesystem.stat({ directory, path })).size
}

export const open = async (path: string) =>
  FileViewer.openDocumentFromLocalPath({ path: await addressOf(path) })

export const remove = (path: string) => Filesystem.deleteFile({ directory, path })
