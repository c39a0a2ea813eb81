import type { AttachmentItem } from '@/api/records/common'
import type { CrmContact } from '@/api/records/crm'
import { isBareAddress } from '@/app/formatting/mailAddresses'
import { required, requiredNumber, valid } from '@/components/fields/rules'
import { attachmentsOf } from '@/components/files/attachments'
import { isPhoneNumber } from '@/features/sign-in/rules'

export const personTypes = [
  { value: 1, label: '公司员工' },
  { value: 2, label: '介绍人' },
] as const
export const sexes = [
  { value: 1, label: '男' },
  { value: 2, label: '女' },
] as const
export const employmentStatuses = [
  { value: 1, label: '在职' },
  { value: 2, label: '离职' },
] as const

/** Notes of the sales staff about a contact person. */
export const noteFields = {
  workingExperience: '从业经验',
  hobby: '喜欢',
  taboo: '禁忌',
  commonProblem: '常用话术',
  docking: '对接话术',
  precautions: '注意事项',
  directions: '补充说明',
}

export const blankContact = () => ({
  personnelName: '',
  phoneNumber: '',
  email: '',
  sex: 1 as 1 | 2,
  hometown: '',
  weChat: '',
  age: '' as number | string,
  position: '',
  isResign: 1 as 1 | 2,
  businessCard: [] as AttachmentItem[],
  photo: [] as AttachmentItem[],
  workingExperience: '',
  hobby: '',
  taboo: '',
  commonProblem: '',
  docking: '',
  precautions: '',
  directions: '',
  personType: undefined as 1 | 2 | undefined,
})
export type ContactForm = ReturnType<typeof blankContact> & Pick<Partial<CrmContact>, 'customerPersonnelId'>

export const contactToForm = (contact: CrmContact): ContactForm => ({
  ...contact,
  businessCard: attachmentsOf(contact.businessCard),
  photo: attachmentsOf(contact.photo),
})

export const formToContact = (form: ContactForm, customerId: string) => ({
  ...form,
  customerId,
  businessCard: JSON.stringify(form.businessCard),
  photo: JSON.stringify(form.photo),
})

export const rules = {
  personnelName: [required('请输入姓名')],
  phoneNumber: [required('请输入联系电话'), valid(isPhoneNumber, '格式不正确')],
  email: [valid(text => !text || isBareAddress(text), '格式不正确')],
  personType: [requiredNumber('请选择人员类别')],
}
