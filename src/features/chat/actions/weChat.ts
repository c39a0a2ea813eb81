import { uploadFileCloud } from '@/api/cloud'
import type { CloudFile } from '@/api/records/cloud'
import { toast } from '@/app/toasts'
import { imgConf } from '@/app/files/pictures'
import { TYPES, type ChatMessage } from '@/chat/client/types'
import { weChatFileLinks } from '@/components/files/weChatFileLinks'
import { serverConfig } from '@/platform/settings'
import { shareToWeChat } from '@/platform/wechat'
import { chatFileOf } from '../chatFiles'

/** Adds the file of a message to the user's own files in the cloud drive, from which it can be shared to WeChat. */
export async function saveToOwnFiles(message: ChatMessage): Promise<CloudFile | undefined> {
  const file = chatFileOf(message)
  if (!file) return
  const { fileName, fileSize, fileType } = file
  const filePath = new URL(file.filePath, serverConfig.webViewUrl).pathname
  const answer = await uploadFileCloud({
    cooperateType: message.conversationType === TYPES.C2C ? 1 : 2,
    fileNickName: fileName,
    filePath,
    fileShowName: fileName,
    fileSize,
    fileType,
    fileUrl: filePath,
    listType: 1,
    parentPkid: 0,
    sort: 1,
  })
  return answer?.data
}

const pictureTypes = ['png', 'jpg', 'bmp', 'gif', 'svg', 'webp']

function thumbnailOf({ fileType, fileUrl }: CloudFile) {
  if (pictureTypes.includes(fileType)) return fileUrl
  return fileType === 'mp4' ? imgConf.images.video_play : imgConf.images.file
}

export async function shareFileToWeChat(message: ChatMessage) {
  const file = await saveToOwnFiles(message)
  if (!file) return
  try {
    await shareToWeChat({
      title: file.fileNickName ?? file.fileShowName,
      summary: file.fileShowName || '文件分享列表',
      imageUrl: thumbnailOf(file),
      ...weChatFileLinks(file.pkid, file.listType),
    })
    toast('分享成功')
  } catch (error) {
    console.error('WeChat', error)
    toast('网络崩溃，请联系管理员')
  }
}
