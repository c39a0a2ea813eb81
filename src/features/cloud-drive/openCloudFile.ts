import { lookFile } from '@/api/cloud'
import type { CloudFile } from '@/api/records/cloud'
import { canEditOnline } from '@/app/files/fileNames'
import { checkDrivePermission } from '@/app/files/storedFiles'
import { topPage } from '@/app/navigation/pageStack'
import { hideLoading, showLoading } from '@/app/toasts'
import { openFile } from '@/components/files/openFile'

const toAttachment = ({ fileShowName, fileUrl, fileType, pkid }: CloudFile) => ({
  name: fileShowName,
  url: fileUrl,
  type: fileType,
  pkid,
})

/** Checks the permission for files that open online or have no URL. Users who lack it see why. */
const checkAccess = async ({ fileUrl, fileType, pkid }: CloudFile) =>
  (fileUrl && !canEditOnline(fileType)) || checkDrivePermission(pkid)

/** Checks the permission for files without a URL. Users who lack it see why. */
export async function checkAccessToAll(files: CloudFile[]) {
  for (const { fileUrl, pkid } of files) if (!fileUrl && !(await checkDrivePermission(pkid))) return false
  return true
}

/** Opens a file in a suitable viewer, where the user can swipe through the pictures of the list. */
export async function openCloudFile(file: CloudFile, list: readonly CloudFile[] = [file]) {
  const page = topPage()
  void showLoading()
  // Not awaited: if `openFile` shows the indicator again, it stays without a gap.
  const isAllowed = await checkAccess(file).finally(() => void hideLoading())
  if (!isAllowed || page !== topPage()) return
  const siblings = list.map(toAttachment)
  void openFile(siblings[list.indexOf(file)], { siblings })
  void lookFile(file.pkid)
}
