import type { AttachmentItem } from '@/api/records/common'
import type { CrmOrder, CrmOrderLine } from '@/api/records/crm'
import { required, requiredNumber } from '@/components/fields/rules'
import { attachmentsOf } from '@/components/files/attachments'
import { toFormLines } from '../products/orderLines'

/** Empty until the user selects an option. */
type Choice = number | ''

export const blankOrder = (customerId = '') => ({
  orderName: '',
  platformCode: '' as Choice,
  orderCode: '',
  customerId,
  customerUserId: '',
  orderDetailList: [] as CrmOrderLine[],
  signingTime: '',
  startTime: '',
  endTime: '',
  paymentMethod: '' as Choice,
  orderStatus: 1 as Choice,
  contractId: '',
  annex: [] as AttachmentItem[],
  remark: '',
})
export type OrderForm = ReturnType<typeof blankOrder> & { orderInfoId?: string; version?: number }

/** Converts an order or draft, and resets its status. Copies also lose their dates. */
export function orderToForm(order: CrmOrder, isAnother: boolean): OrderForm {
  const { orderDetailVoList, annex, ...fields } = order
  const form = {
    ...fields,
    orderDetailList: toFormLines(orderDetailVoList),
    annex: attachmentsOf(annex),
    orderStatus: 1,
  }
  if (!isAnother) return form
  return {
    ...form,
    orderInfoId: undefined,
    version: undefined,
    signingTime: '',
    startTime: '',
    endTime: '',
    orderStatus: '',
  }
}

export const rules = {
  orderName: [required('请输入订单名称')],
  platformCode: [requiredNumber('请选择订单平台')],
  customerId: [required('请选择成交客户')],
  customerUserId: [required('请选择客户负责人')],
  signingTime: [required('请选择成交时间')],
  paymentMethod: [requiredNumber('请选择付款方式')],
  orderStatus: [requiredNumber('请选择订单状态')],
  contractId: [required('请选择关联合同')],
}
