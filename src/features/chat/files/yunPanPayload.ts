import { isPictureName } from '@/app/files/fileNames'
import type { CustomMessagePayload } from '@/chat/client/types'
import type { YunPanFile } from '../yunPan'

interface Sender {
  userName: string
  /** Whom the message goes to: a user's or a group's id. */
  to: string
  isGroup: boolean
}

/** What a message says of a file. Pictures carry the drive's record of it as well, other files their place there. */
export function yunPanPayload(file: YunPanFile, { userName, to, isGroup }: Sender): CustomMessagePayload {
  const { fileName, filePath, fileType, fileSize, fileId } = file
  const name = { optName: userName, fileName }
  const place = { des: '云盘资源管理', modulePath: '/myCloudDisk', filePath, fileType, fileSize }
  const driveRecord = () => ({
    fileType,
    fileShowName: fileName,
    fileNickName: fileName,
    filePath,
    fileSize,
    fileUrl: filePath,
    listType: 4,
    parentPkid: '',
    sort: 1,
    cooperateAuther: to,
    cooperateType: isGroup ? 2 : 1,
  })
  const data = isPictureName(filePath)
    ? { ...name, fileId: '', ...place, yunNameParem: JSON.stringify(driveRecord()) }
    : { ...name, fileId, sourceFile: '', ...place }
  return { description: 'yunPan', extension: '', data: JSON.stringify(data) }
}
