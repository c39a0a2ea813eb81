import type { AttachmentItem } from '@/api/records/common'
import type { CrmContract } from '@/api/records/crm'
import { required, valid } from '@/components/fields/rules'
import { attachmentsOf } from '@/components/files/attachments'
import type { FilterConfig } from '@/components/search/filterConfig'

export const contractTypes = [
  { label: '纸质', value: '1' },
  { label: '电子签', value: '2' },
]

export const blankContract = (userId = '', customerId = '') => ({
  title: '',
  contractCode: '',
  salesman: userId,
  customerId,
  contactsId: '',
  contractType: '1',
  appendix: [] as AttachmentItem[],
  signedOtherParty: '',
  signedOtherPartyName: '',
  ourSignatory: userId,
  contactInfoSignatory: '',
  dateSigned: '',
  paymentMethod: '',
  paymentDate: '',
  amount: '' as number | string,
})
export type ContractForm = ReturnType<typeof blankContract>

export const contractToForm = (contract: CrmContract) => ({
  ...contract,
  appendix: attachmentsOf(contract.appendix),
})

export const formToContract = (form: ContractForm) => ({ ...form, appendix: JSON.stringify(form.appendix) })

export const rules = {
  title: [required('请输入合同名称')],
  contractCode: [required('请输入合同编号')],
  salesman: [required('请选择业务员')],
  contactsId: [required('请选择客户联系人')],
  contractType: [required('请选择合同类型')],
  appendix: [required('请上传合同附件')],
  signedOtherParty: [required('请选择对方签订人')],
  contactInfoSignatory: [required('请输入联系方式')],
  ourSignatory: [required('请选择我方签订人')],
  dateSigned: [required('请选择签订日期')],
  paymentMethod: [required('请输入付款方式')],
  paymentDate: [required('请选择付款日期')],
  // The field accepts a lone "-", which is not a number.
  amount: [required('请输入合同金额'), valid(text => Number(text) >= 0, '请输入合同金额')],
}

export const filterFields: FilterConfig[] = [
  { name: '合同类型', key: 'contractType', view: 'Tabs', tabsList: contractTypes },
  { name: '签约开始时间', key: 'signedStartTime', view: 'TimeSelect' },
  { name: '签约结束时间', key: 'signedEndTime', view: 'TimeSelect' },
]
