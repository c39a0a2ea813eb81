import { onlineEditFile } from '@/api/cloud'
import type { AttachmentItem } from '@/api/records/common'
import { isVideoName, canEditOnline } from '@/app/files/fileNames'
import { checkDrivePermission, downloadAndOpen } from '@/app/files/storedFiles'
import { topPage } from '@/app/navigation/pageStack'
import { openWebPage } from '@/components/web-view/openWebPage'
import { saveAs } from '@/platform/files'
import { platform } from '@/platform/system'
import { fileAddress, fileInfo, isPicture } from './attachments'
import { playMedia, showPictures } from './mediaViewer'

type AnyFile = Partial<AttachmentItem>

interface Options {
  /** Put before stored paths; without one, the session's. */
  urlPrefix?: string
  /** The files around it: its pictures can be swiped through. */
  siblings?: AnyFile[]
  /** Asks the drive first: for files of the drive and of chats. */
  checkPermission?: boolean
  /** Whether the user may download the file. */
  canSave?: boolean
}

const isSound = (address: string) => /\.(mp3|m4a|aac|wav)($|[?#])/i.test(address)

/** Shows a file in the way that fits it. */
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
  if (isVideoName(address) || isSound(address)) return playMedia(address, file.name, canSave)
  return downloadAndOpen(address, file.name || undefined)
}

/** Opens a file of the drive on the company's web site, to edit (1) or to view (0). */
export async function openOnline(file: AnyFile, fileAuth: 0 | 1) {
  const { type, pkid } = fileInfo(file)
  if (!pkid) return
  const page = topPage()
  const answer = await onlineEditFile({ fileType: type, fileid: pkid, fileAuth })
  // The user has left, or tapped twice.
  if (answer?.data && page === topPage()) await openWebPage(answer.data, 'rora')
}

/** Keeps a file on the phone and opens it; a browser saves it. */
export function downloadFile(file: AnyFile) {
  const address = fileAddress(file)
  const name = file.name || address.split(/[?#]/)[0].split('/').at(-1)!
  return platform === 'web' ? saveAs(address, name) : downloadAndOpen(address, name, '下载失败')
}
