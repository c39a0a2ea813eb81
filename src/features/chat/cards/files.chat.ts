import { openPage } from '@/app/navigation/pageStack'
import { openOnline } from '@/components/files/openFile'
import type { ChatExtension } from '../extensions'
import { isFolder } from './fileNames'
import { accent, noticeCard } from './noticeCard'
import DriveFileCard from './DriveFileCard.vue'

interface Share {
  title?: string
  showArray?: { showTitle?: string; showText?: string }[]
  toName?: string
  fileType?: string
  fileId?: string
}

const openShared = ({ fileType, fileId }: Share) =>
  openPage('/cloud_packages/cloud/folder-details', { type: 2, ...(isFolder(fileType) && { pkid: fileId }) })

const shareCard = noticeCard<Share>(info => ({
  headline: info.title,
  lines: info.showArray?.map(({ showTitle, showText }) => [showTitle, '：', showText]),
  footer: accent(info.toName),
  tapFooter: () => openShared(info),
}))

interface EditedFile {
  title?: string
  fileName?: string
  remark?: string
  tipsUser?: string
  data?: { editFile?: { pkid: string; type: string } }
}

const editedFile = ({ title, fileName, remark, tipsUser }: EditedFile) => ({
  headline: title,
  lines: [['文件名：', fileName], ['备注：', remark], tipsUser && ['提醒人：', tipsUser]],
})

const invitationCard = noticeCard<EditedFile>(info => {
  const file = info.data?.editFile
  return { ...editedFile(info), footer: 'rora', tap: file && (() => openOnline(file, 1)) }
})

const editReminderCard = noticeCard<EditedFile>(info => ({
  ...editedFile(info),
  footer: '文件协同提醒（请在网页端查看详情）',
}))

/** Cards for files of the cloud drive, and for files that several people edit. */
export const chat: ChatExtension = {
  cards: {
    yunPan: DriveFileCard,
    public: shareCard,
    onlineEditFile: invitationCard,
    newTipOnlineEditFile: editReminderCard,
  },
}
