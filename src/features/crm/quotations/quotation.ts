import type { CrmOrderLine } from '@/api/records/crm'
import { discountOf, numberOfPieces, sumOfLines } from '../products/lines'

/** What the lines of a quotation come to. */
export function totalsOf(details: CrmOrderLine[]) {
  const quotationSum = sumOfLines(details, 'packagePrice')
  const lumpSum = sumOfLines(details, 'unitPrice')
  return {
    productNum: numberOfPieces(details),
    quotationSum,
    lumpSum,
    discount: discountOf(lumpSum, quotationSum),
  }
}
