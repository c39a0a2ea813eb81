import { z } from 'zod'
import type { CrmOrderLine } from '../../src/api/records/crm'
import { toOrderLine, maxQuantity } from '../../src/features/crm/products/orderLines'
import { Refused } from '../http/responses'
import { id, text } from '../http/fields'
import type { Products } from './products'

/** The lines of an order or a quotation as phones send them: what the catalogue says of a package is read there. */
export const orderLinesForm = z
  .array(
    z.object({
      packageId: id,
      unitPrice: z.coerce.number().positive().max(1e12),
      number: z.coerce.number().int().min(1).max(maxQuantity),
      discription: text(500),
    }),
  )
  .max(200)

/** A line that stood before keeps the prices of its day. */
export const toOrderLines = (
  products: Products,
  company: string,
  given: z.output<typeof orderLinesForm>,
  former: CrmOrderLine[] = [],
): CrmOrderLine[] =>
  given.map(line => {
    const chosen =
      former.find(({ packageId }) => packageId === line.packageId) ??
      products.package(company, line.packageId)
    if (!chosen) throw new Refused('请选择产品')
    return toOrderLine(chosen, line)
  })
