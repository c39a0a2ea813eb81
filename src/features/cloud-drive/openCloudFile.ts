import { lookFile } from '@/api/cloud'
import type { CloudFile } from '@/api/records/cloud'
import { canEditOnline } from '@/app/files/fileNames'
import { checkDrivePermission } from '@/app/files/storedFiles'
import { topPage } from '@/app/navigation/pageStack'
import { openFile } from '@/components/files/openFile'

const attachmentOf = ({ fileShowName, fileUrl, fileType, pkid }: CloudFile) => ({
  name: fileShowName,
  url: fileUrl,
  type: fileType,
  pkid,
})

/** Whether the user may open a file; says why not. Office files ask first, and those without an address. */
const mayOpen = async ({ fileUrl, fileType, pkid }: CloudFile) =>
  (fileUrl && !canEditOnline(fileType)) || checkDrivePermission(pkid)

/** A file without an address is one that the user may not view: says why. */
export async function mayOpenAll(files: CloudFile[]) {
  for (const { fileUrl, pkid } of files) if (!fileUrl && !(await checkDrivePermission(pkid))) return false
  return true
}

/** Shows a file in the way that fits it. The pictures of the list around it can be swiped through. */
export async function openCloudFile(file: CloudFile, list: readonly CloudFile[] = [file]) {
  const page = topPage()
  if (!(await mayOpen(file)) || page !== topPage()) return
  const siblings = list.map(attachmentOf)
  void openFile(siblings[list.indexOf(file)], { siblings })
  void lookFile(file.pkid)
}
