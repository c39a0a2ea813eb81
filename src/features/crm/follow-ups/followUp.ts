import type { CrmFollowUp } from '@/api/records/crm'
import { formatDate } from '@/app/formatting/dates'
import { required, requiredNumber } from '@/components/fields/rules'

export const followTypeList = [
  { value: 1, label: '电话联系' },
  { value: 2, label: '客户反馈' },
  { value: 3, label: '线上联系' },
  { value: 4, label: '客户拜访' },
]

export const blankFollowUp = (followPersonId = '') => ({
  customerFollowRecordId: '',
  customerContactPerson: '',
  followType: 1 as number | '',
  followPersonId,
  flowTime: '',
  followContent: '',
})

export const followUpToForm = (record: CrmFollowUp) => ({
  ...record,
  followType: record.followType as number | '',
  flowTime: formatDate(record.flowTime, 'YYYY-MM-DD'),
})

export const rules = {
  customerContactPerson: [required('请选择客户联系人')],
  followType: [requiredNumber('请选择跟进方式')],
  followPersonId: [required('请选择跟进人员')],
  flowTime: [required('请选择跟进时间')],
  followContent: [required('请输入跟进内容')],
}
