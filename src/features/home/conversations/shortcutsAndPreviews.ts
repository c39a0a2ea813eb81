import type { MessageElement } from '@/chat/client/types'
import { imgConf } from '@/app/files/pictures'
import { serverConfig } from '@/platform/settings'

const { Home_To_Do_2x, front_page_focus_2x, Home_Approval_2x } = imgConf.conversation
const appIcon = (name: string) => `${serverConfig.apiBackUrl}/${name}.png`

export const aiPicture = appIcon('aiR')
export const systemPicture = appIcon('xitong')

/** Shown above the conversations. */
export const shortcuts = [
  { img: Home_To_Do_2x, name: '智库', url: '/subPackages/knowledge/index', count: 0 },
  { img: front_page_focus_2x, name: '重点', url: '/subPackages/importList/importList', count: 0 },
  { img: Home_Approval_2x, name: '工作流', url: '/examine_packages/examine/index', count: 0 },
  { img: appIcon('AI2'), name: 'AI', url: '/subPackages/AiHeplerList/AiHeplerList', count: 0 },
  { img: appIcon('luyinhuiyi'), name: '听记', url: '/subPackages/meeting/index', count: 0 },
]

export type Shortcut = (typeof shortcuts)[number]

const fileLabels: [types: string, label: string][] = [
  ['doc docx', '[Word文档]'],
  ['xls xlsx', '[Excel文档]'],
  ['ppt', '[PPT文档]'],
  ['txt', '[文本文档]'],
  ['xmind', '[思维导图文档]'],
  ['pdf', '[PDF文档]'],
  ['zip rar 7z', '[压缩文件]'],
  ['list polder', '[文件夹]'],
  ['jpg jpeg png psd', '[图片]'],
  ['mp4 avi mov rmvb flv', '[视频]'],
]

function fileLabel(fileType: unknown) {
  const type = String(fileType ?? '').toLowerCase()
  return fileLabels.find(([types]) => types.split(' ').includes(type))?.[1] ?? '[文件]'
}

/** Preview of a new group, a reply or a shared file. Undefined for other kinds and for unreadable data. */
export function customMessagePreview(payload: Extract<MessageElement, { type: 'TIMCustomElem' }>['payload']) {
  if (payload.data === 'group_create') return '欢迎各位群友'
  try {
    const data = JSON.parse(payload.data) as { replyContent?: string; fileType?: string } | null
    if (payload.description === 'reply') return data?.replyContent
    if (payload.description === 'yunPan') return fileLabel(data?.fileType)
  } catch {
    // The chat client's text is shown instead.
  }
}
