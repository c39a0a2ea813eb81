import type { CrmOrderLine } from '@/api/records/crm'
import { moneyText, sumOfMoney, roundToCents, yuan } from '@/app/formatting/money'

/** Per line of an order or quotation. */
export const maxQuantity = 1_000_000

type Price = 'price' | 'packagePrice' | 'unitPrice'

/** Rounds each line to cents. */
export const sumOfLines = (lines: Pick<CrmOrderLine, 'number' | Price>[], price: Price) =>
  sumOfMoney(lines.map(line => line.number * line[price]))

export const totalQuantity = (lines: Pick<CrmOrderLine, 'number'>[]) =>
  lines.reduce((sum, { number }) => sum + Number(number), 0)

/** Price per piece. Fractions of a cent are kept ("￥0.0085"), so that the total can be checked. */
export const unitPriceText = (price: number) => (roundToCents(price) === price ? yuan(price) : `￥${price}`)

/** Share of the list price: "75.00%". */
export const discountText = (price: number | string, listPrice: number | string) =>
  Number(price) && Number(listPrice) ? `${moneyText((Number(price) / Number(listPrice)) * 100)}%` : '0%'

/** Removes calculated fields. They would be wrong if two users changed price and quantity at the same time. */
export const toFormLines = (lines: CrmOrderLine[]): CrmOrderLine[] =>
  lines.map(line => ({ ...line, lumpSum: undefined, discount: undefined }))

/** Creates the line for a product package in an order or quotation. */
export const toOrderLine = <Package extends { price: number; packagePrice: number }>(
  selectedPackage: Package,
  { unitPrice, number, discription }: { unitPrice: number; number: number; discription: string },
) => ({
  ...selectedPackage,
  unitPrice,
  number,
  discription,
  productDescription: discription,
  // 3 × 0.1 is 0.3, not 0.30000000000000004.
  lumpSum: Number((number * unitPrice).toPrecision(14)) || 0,
  discount: discountText(unitPrice, selectedPackage.packagePrice),
  originalPrice: selectedPackage.price,
})
