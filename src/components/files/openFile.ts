import { onlineEditFile } from '@/api/cloud'
import type { AttachmentItem } from '@/api/records/common'
import { isVideoName, canEditOnline } from '@/app/files/fileNames'
import { checkDrivePermission, downloadAndOpen } from '@/app/files/storedFiles'
import { topPage } from '@/app/navigation/pageStack'
import { hideLoading, showLoading } from '@/app/toasts'
import { openWebPage } from '@/components/web-view/openWebPage'
import { saveAs } from '@/platform/files'
import { onPhone, platform } from '@/platform/system'
import { fileAddress, fileInfo, isPicture } from './attachments'
import { playMedia, showPictures } from './mediaViewer'

type AnyFile = Partial<AttachmentItem>

interface Options {
  /** Server address of the files. Default: from the session. */
  urlPrefix?: string
  /** All files that are shown together, to swipe through their pictures. */
  siblings?: AnyFile[]
  /** Checks first whether the user may open the file of the drive. */
  checkPermission?: boolean
  /** Whether the user may download the file. */
  canSave?: boolean
}

const isAudio = (address: string) => /\.(mp3|m4a|aac|wav)($|[?#])/i.test(address)

export async function openFile(
  file: AnyFile,
  { urlPrefix, siblings = [file], checkPermission, canSave }: Options = {},
) {
  const { type, pkid } = fileInfo(file)
  const page = topPage()
  if (checkPermission && pkid && (!(await checkDrivePermission(pkid)) || page !== topPage())) return
  if (canEditOnline(type) && pkid) return openOnline(file, 0)
  const address = fileAddress(file, urlPrefix)
  if (isPicture(file)) {
    const pictures = siblings.filter(isPicture)
    return showPictures(
      pictures.map(picture => fileAddress(picture, urlPrefix)),
      pictures.indexOf(file),
      canSave,
    )
  }
  if (isVideoName(address) || isAudio(address)) return playMedia(address, file.name, canSave)
  return downloadAndOpen(address, file.name || undefined)
}

/**
 * Opens a file of the drive on a web page. `fileAuth` asks to edit (1) or view it (0); the server ignores it.
 * Installed apps open it in the phone's document viewer, since web pages inside them can't download anything.
 */
export async function openOnline(file: AnyFile, fileAuth: 0 | 1) {
  const { type, pkid } = fileInfo(file)
  if (!pkid) return
  if (onPhone && file.url) return downloadAndOpen(fileAddress(file), file.name || undefined)
  const page = topPage()
  void showLoading()
  const answer = await onlineEditFile({ fileType: type, fileid: pkid, fileAuth }).finally(hideLoading)
  // The user may have left the page, or tapped twice.
  if (answer?.data && page === topPage()) await openWebPage(answer.data, 'rora')
}

/** Downloads a file. Phones also open it. */
export function downloadFile(file: AnyFile) {
  const address = fileAddress(file)
  const name = file.name || address.split(/[?#]/)[0].split('/').at(-1)!
  return platform === 'web' ? saveAs(address, name) : downloadAndOpen(address, name, '下载失败')
}
