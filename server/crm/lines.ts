import { z } from 'zod'
import type { CrmOrderLine } from '../../src/api/records/crm'
import { lineOf, mostPieces } from '../../src/features/crm/products/lines'
import { Refused } from '../answers'
import { id, text } from '../fields'
import type { Products } from './products'

/** The lines of an order or a quotation as phones send them: what the catalogue says of a package is read there. */
export const lines = z
  .array(
    z.object({
      packageId: id,
      unitPrice: z.coerce.number().positive().max(1e12),
      number: z.coerce.number().int().min(1).max(mostPieces),
      discription: text(500),
    }),
  )
  .max(200)

/** A line that stood before keeps the prices of its day. */
export const linesOf = (
  products: Products,
  company: string,
  given: z.output<typeof lines>,
  former: CrmOrderLine[] = [],
): CrmOrderLine[] =>
  given.map(line => {
    const chosen =
      former.find(({ packageId }) => packageId === line.packageId) ??
      products.package(company, line.packageId)
    if (!chosen) throw new Refused('请选择产品')
    return lineOf(chosen, line)
  })
