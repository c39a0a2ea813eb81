import { z } from 'zod'
import type { CrmOrderLine } from '../../src/api/records/crm'
import { toOrderLine, maxQuantity } from '../../src/features/crm/products/orderLines'
import { Refused } from '../http/responses'
import { id, text } from '../http/fields'
import type { Products } from './products'

/** The lines of an order or a quotation, as phones send them. Other data of the product comes from the catalogue. */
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

/** Lines that were saved before keep the catalogue prices of that time. */
export const toOrderLines = (
  products: Products,
  companyId: string,
  lines: z.output<typeof orderLinesForm>,
  previousLines: CrmOrderLine[] = [],
): CrmOrderLine[] =>
  lines.map(line => {
    const soldPackage =
      previousLines.find(({ packageId }) => packageId === line.packageId) ??
      products.package(companyId, line.packageId)
    if (!soldPackage) throw new Refused('请选择产品')
    return toOrderLine(soldPackage, line)
  })
