import type { CrmOrderLine } from '@/api/records/crm'
import { required } from '@/components/fields/rules'
import { discountOf, totalQuantity, sumOfLines } from '../products/orderLines'

/** What the lines of a quotation come to. */
export function quotationTotals(details: CrmOrderLine[]) {
  const quotationSum = sumOfLines(details, 'packagePrice')
  const lumpSum = sumOfLines(details, 'unitPrice')
  return {
    productNum: totalQuantity(details),
    quotationSum,
    lumpSum,
    discount: discountOf(lumpSum, quotationSum),
  }
}

/** The form as it opens for a new quotation of a user. */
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
