import type { AttachmentItem } from '@/api/records/common'
import { required } from '@/components/fields/rules'

/** "删除" is offered for comments that the user may delete, the other actions for all others. */
export const popoverActions = [
  { text: '投诉', key: 'complaint' },
  { text: '举报', key: 'report' },
  { text: '删除', key: 'delete' },
] as const

export const complaintFormRules = { content: [required('请填写内容')] }

export interface ComplaintForm {
  content: string
  voucher: AttachmentItem[]
}

export const reportMenu = [
  { name: '违反法律法规', subname: '传播淫秽、赌博、诈骗等信息' },
  { name: '谣言/不实信息', subname: '传播虚假信息或谣言' },
  { name: '侵犯个人权益', subname: '侮辱、诽谤他人,侵犯隐私' },
  { name: '恶意营销', subname: '发送广告或推广信息' },
  { name: '骚扰行为', subname: '反复发送打扰他人的内容' },
  { name: '恶意灌水', subname: '与内容无关/重复性/引发争议' },
]
