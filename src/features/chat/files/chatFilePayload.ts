import { isPictureName } from '@/app/files/fileNames'
import type { CustomMessagePayload } from '@/chat/client/types'
import type { ChatFile } from '../chatFiles'

interface Sender {
  userName: string
  /** Id of the user or group that receives the message. */
  to: string
  isGroup: boolean
}

/** Payload of a message with a file. Pictures have the fields of a drive entry, other files their id in the drive. */
export function chatFilePayload(file: ChatFile, { userName, to, isGroup }: Sender): CustomMessagePayload {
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
