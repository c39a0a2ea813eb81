import type { CrmOrderLine } from '@/api/records/crm'
import { required } from '@/components/fields/rules'
import { discountText, totalQuantity, sumOfLines } from '../products/orderLines'

export function quotationTotals(details: CrmOrderLine[]) {
  const quotationSum = sumOfLines(details, 'packagePrice')
  const lumpSum = sumOfLines(details, 'unitPrice')
  return {
    productNum: totalQuantity(details),
    quotationSum,
    lumpSum,
    discount: discountText(lumpSum, quotationSum),
  }
}

export const blankQuotation = (bidder = '', customerId = '') => ({
  quotationName: '',
  customerId,
  bidder,
  details: [] as CrmOrderLine[],
  remark: '',
  ...quotationTotals([]),
})

export const rules = {
  quotationName: [required('请输入报价名称')],
  bidder: [required('请选择报价人')],
  customerId: [required('请选择客户')],
}
