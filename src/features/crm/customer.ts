import type { AttachmentItem } from '@/api/records/common'
import type { CrmCustomer } from '@/api/records/crm'
import { required, requiredNumber, valid } from '@/components/fields/rules'
import { attachmentsOf } from '@/components/files/attachments'

/** The filters for customers use the same list. */
export { companySize } from '@/components/search/filterConfig'

/** The server stores the position in the list, from 1. */
const toOptions = (...labels: string[]) => labels.map((label, index) => ({ label, value: index + 1 }))

export const progressStatus = toOptions(
  '潜在客户',
  '初步联系',
  '报价/提案中',
  '洽谈中',
  '合同签署',
  '维护/支持中',
  '已成交',
  '流失/停滞',
)

export const settlementMethod = toOptions(
  '预付款',
  '月度/季度结算',
  '年度结算',
  '电汇/汇款',
  '分期付款',
  '货到付款',
  '押金',
  '其他',
)

/** Per year. */
export const purchaseAmount = toOptions(
  '50万以下',
  '50万-100万',
  '100万-300万',
  '300万-500万',
  '500万-1000万',
  '1000万-5000万',
  '5000万-1亿',
  '1亿-5亿',
  '5-10亿',
  '10亿以上',
)

export const dayTurnover = toOptions(
  '50以下',
  '50-100',
  '100-300',
  '300-500',
  '500-1000',
  '1000-5000',
  '5000-1万',
  '1万-5万',
  '5-10万',
  '10万以上',
)

/** Empty until the user selects an option. */
type Choice = number | ''

export const blankCustomer = () => ({
  customerName: '',
  customerNumber: '',
  customerTypeId: '',
  sourceId: '' as Choice,
  industry: '' as string | number,
  scale: '' as Choice,
  progress: '' as Choice,
  starLevel: 0,
  followUpPerson: '',
  settlementMethod: '' as Choice,
  remark: '',
  region: '' as Choice,
  address: '',
  businessLicense: [] as AttachmentItem[],
  website: '',
  registeredCapital: '',
  paidInFunds: '',
  storeLink: '',
  dayTurnover: '' as Choice,
  facsimile: '',
  mainProducts: '',
  latitude: '' as Choice,
  longitude: '' as Choice,
})

type Blank = ReturnType<typeof blankCustomer>
/** For existing customers, also contains the fields that the form doesn't show. */
export type CustomerForm = Blank & Partial<Omit<CrmCustomer, keyof Blank>>

export const customerToForm = (customer: CrmCustomer): CustomerForm => ({
  ...customer,
  businessLicense: attachmentsOf(customer.businessLicense),
  followUpPerson: customer.followUpPersonId,
  region: customer.region ? Number(customer.region) : '',
})

/** Saving a customer requests an audit, unless the customer needs none. */
export const formToCustomer = (form: CustomerForm) => ({
  ...form,
  businessLicense: JSON.stringify(form.businessLicense),
  status: form.status === 0 ? 0 : 1,
})

export const rules = {
  customerName: [required('请输入客户名称')],
  customerNumber: [required('请输入客户编号')],
  customerTypeId: [required('请选择客户类型')],
  sourceId: [requiredNumber('请选择客户来源')],
  industry: [required('请选择行业类型')],
  scale: [requiredNumber('请选择公司规模')],
  progress: [requiredNumber('请选择进展状态')],
  starLevel: [{ ...valid(stars => Number(stars) > 0, '请选择客户等级'), required: true }],
  region: [requiredNumber('请选择所属区域')],
}
