import { lookFile } from '@/api/cloud'
import type { CloudFile } from '@/api/records/cloud'
import { onlineEdit } from '@/app/fileNames'
import { getOptAuth } from '@/app/files'
import { openFile } from '@/components/files/openFile'

const attachmentOf = ({ fileShowName, fileUrl, fileType, pkid }: CloudFile) => ({
  name: fileShowName,
  url: fileUrl,
  type: fileType,
  pkid,
})

/** Whether the user may open or download a file; says why not. Only office files and those without an address ask. */
const mayOpen = async ({ fileUrl, fileType, pkid }: CloudFile) =>
  (fileUrl && !onlineEdit(fileType)) || getOptAuth(pkid)

/** Shows a file in the way that fits it. The pictures of the list around it can be swiped through. */
export async function openCloudFile(file: CloudFile, list: readonly CloudFile[] = [file]) {
  if (!(await mayOpen(file))) return
  const among = list.map(attachmentOf)
  void openFile(among[list.indexOf(file)], { among })
  void lookFile(file.pkid)
}
