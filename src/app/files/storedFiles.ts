import { isAuth } from '@/api/cloud'
import type { Id } from '@/api/records/common'
import { download, openDocument } from '@/platform/files'
import { openLink } from '@/platform/links'
import { onPhone } from '@/platform/system'
import { toast } from '../toasts'
import { withTransferProgress } from './transferProgress'
import { decodeSafely } from '../formatting/values'

/** The file's name at the end of its address. */
function nameOf(address: string) {
  const [path] = address.split(/[?#]/)
  return decodeSafely(path.slice(path.lastIndexOf('/') + 1))
}

/** Browsers call what they show by the end of its address: behind a stored file its name may stand. */
const withName = (address: string, name: string) =>
  /\/files\/[^/?#]+$/.test(address) ? `${address}/${encodeURIComponent(name)}` : address

/**
 * Downloads a file, which the user can stop, and opens it in the phone's document viewer. Browsers show texts and PDFs
 * themselves, those of iPhones only in a tab that opens with the tap.
 */
export async function downloadAndOpen(address: string, name = nameOf(address), failure = '读取失败') {
  if (
    !onPhone &&
    /\.(pdf|txt)$/i.test(nameOf(address)) &&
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

/** Whether the user may open a file of the cloud drive; says why not. */
export async function checkDrivePermission(pkid: Id) {
  const right = (await isAuth({ pkid }))?.data
  if (right === undefined || right === null) toast('权限校验失败')
  else if (right === -1) toast('无操作权限')
  else if (right === 5) toast('无查看权限')
  else return true
  return false
}
