import { isAuth } from '@/api/cloud'
import type { Id } from '@/api/records/common'
import { download, openDocument } from '@/platform/files'
import { openLink } from '@/platform/links'
import { onPhone } from '@/platform/system'
import { toast } from '../toasts'
import { withTransferProgress } from './transferProgress'
import { decodeSafely } from '../formatting/values'

function fileNameOf(address: string) {
  const [path] = address.split(/[?#]/)
  return decodeSafely(path.slice(path.lastIndexOf('/') + 1))
}

/** Browsers take a file's name from the end of its address, so it is added to addresses of stored files. */
const withName = (address: string, name: string) =>
  /\/files\/[^/?#]+$/.test(address) ? `${address}/${encodeURIComponent(name)}` : address

/**
 * Downloads a file, which the user can cancel, and opens it in the phone's document viewer. In browsers, texts and
 * PDFs open in a new tab without a download: iPhones only allow new tabs right after the tap.
 */
export async function downloadAndOpen(address: string, name = fileNameOf(address), failure = '读取失败') {
  if (
    !onPhone &&
    /\.(pdf|txt)$/i.test(fileNameOf(address)) &&
    (await openLink(new URL(withName(address, name), location.href).href))
  )
    return
  try {
    await withTransferProgress(run => download(address, name, run), '读取文件中...')
    await openDocument().catch(({ message }: Error) => toast(message || failure))
  } catch (error) {
    if ((error as Error).name === 'AbortError') return
    console.error(address, error)
    toast(failure)
  }
}

/** Whether the user may open a file of the cloud drive. If not, a toast says why. */
export async function checkDrivePermission(pkid: Id) {
  const accessCode = (await isAuth({ pkid }))?.data
  if (accessCode === undefined || accessCode === null) toast('权限校验失败')
  else if (accessCode === -1) toast('无操作权限')
  else if (accessCode === 5) toast('无查看权限')
  else return true
  return false
}
