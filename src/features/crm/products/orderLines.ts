import type { CrmOrderLine } from '@/api/records/crm'
import { moneyText, sumOfMoney, roundToCents, yuan } from '@/app/formatting/money'

/** Of a package in one line. */
export const maxQuantity = 1_000_000

type Price = 'price' | 'packagePrice' | 'unitPrice'

/** Each line counts in whole cents. */
export const sumOfLines = (lines: Pick<CrmOrderLine, 'number' | Price>[], price: Price) =>
  sumOfMoney(lines.map(line => line.number * line[price]))

export const totalQuantity = (lines: Pick<CrmOrderLine, 'number'>[]) =>
  lines.reduce((sum, { number }) => sum + Number(number), 0)

/** The price of one piece, also with parts of a cent: "￥0.0085". Rounded it would not come to the sum beside it. */
export const yuanEach = (price: number) => (roundToCents(price) === price ? yuan(price) : `￥${price}`)

/** How much of the list price is asked for: "75.00%". */
export const discountOf = (asked: number | string, listed: number | string) =>
  Number(asked) && Number(listed) ? `${moneyText((Number(asked) / Number(listed)) * 100)}%` : '0%'

/**
 * Lines as forms keep them. What follows from price and number is left out: two people may change one of these each.
 */
export const linesToForm = (lines: CrmOrderLine[]): CrmOrderLine[] =>
  lines.map(line => ({ ...line, lumpSum: undefined, discount: undefined }))

/** What a sheet makes of a package: its line in an order or a quotation. */
export const toOrderLine = <Package extends { price: number; packagePrice: number }>(
  chosen: Package,
  { unitPrice, number, discription }: { unitPrice: number; number: number; discription: string },
) => ({
  ...chosen,
  unitPrice,
  number,
  discription,
  productDescription: discription,
  // 3 x 0.1 is 0.3, not 0.30000000000000004.
  lumpSum: Number((number * unitPrice).toPrecision(14)) || 0,
  discount: discountOf(unitPrice, chosen.packagePrice),
  originalPrice: chosen.price,
})
