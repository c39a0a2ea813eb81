import type { AttachmentItem } from '@/api/records/common'
import { required, requiredNumber, valid } from '@/components/fields/rules'

type Choice = number | ''

export const blankPlan = () => ({
  orderName: '',
  customerId: '',
  planName: '',
  collectionAmount: '' as number | string,
  planCollectionTime: '',
  period: '' as number | string,
  collectionMethod: '' as Choice,
  remark: '',
  isReminder: 0,
  reminderIds: [] as string[],
  reminderTimes: [''],
})

export const blankPayment = () => ({
  collectionAmount: '' as number | string,
  collectionTime: '',
  collectionMethod: '' as Choice,
  remark: '',
  credential: [] as AttachmentItem[],
})

const positive = (message: string) => ({ ...valid(text => Number(text) > 0, message), required: true })

export const planRules = {
  planName: [required('请输入计划标题')],
  collectionAmount: [positive('请输入计划回款金额')],
  planCollectionTime: [required('请选择计划回款日期')],
  period: [positive('请输入期次')],
  collectionMethod: [requiredNumber('请选择回款方式')],
  reminderIds: [required('请选择提醒用户')],
  reminderTimes: [required('请选择提醒时间')],
  collectionTime: [required('请选择回款日期')],
  credential: [required('请上传回款凭证')],
}
