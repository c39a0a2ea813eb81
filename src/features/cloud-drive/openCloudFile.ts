import { lookFile } from '@/api/cloud'
import type { CloudFile } from '@/api/records/cloud'
import { onlineEdit } from '@/app/fileNames'
import { mayOpenInDrive } from '@/app/files'
import { topPage } from '@/app/pageStack'
import { openFile } from '@/components/files/openFile'

const attachmentOf = ({ fileShowName, fileUrl, fileType, pkid }: CloudFile) => ({
  name: fileShowName,
  url: fileUrl,
  type: fileType,
  pkid,
})

/** Whether the user may open a file; says why not. Office files ask first, and those without an address. */
const mayOpen = async ({ fileUrl, fileType, pkid }: CloudFile) =>
  (fileUrl && !onlineEdit(fileType)) || mayOpenInDrive(pkid)

/** A file without an address is one that the user may not view: says why. */
export async function mayOpenAll(files: CloudFile[]) {
  for (const { fileUrl, pkid } of files) if (!fileUrl && !(await mayOpenInDrive(pkid))) return false
  return true
}

/** Shows a file in the way that fits it. The pictures of the list around it can be swiped through. */
export async function openCloudFile(file: CloudFile, list: readonly CloudFile[] = [file]) {
  const page = topPage()
  if (!(await mayOpen(file)) || page !== topPage()) return
  const among = list.map(attachmentOf)
  void openFile(among[list.indexOf(file)], { among })
  void lookFile(file.pkid)
}
