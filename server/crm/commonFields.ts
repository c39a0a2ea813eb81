import { z } from 'zod'
import { id, text } from '../http/fields'

/** What the requests of customers, contracts, quotations and orders have in common. */

/** The place of a choice in its list of options. */
export const upTo = (most: number) => z.coerce.number().int().min(1).max(most)
/** An option that may stay open. Forms send it as an empty text. */
export const upToOrNone = (most: number) =>
  z
    .union([z.literal('').nullable(), z.coerce.number().int().min(0).max(most)])
    .optional()
    .transform(value => value || ('' as const))

/** A place in degrees, or nowhere yet. */
export const coordinateOrNone = z
  .union([z.literal('').nullable(), z.coerce.number().min(-180).max(180)])
  .optional()
  .transform(value => value ?? ('' as const))

export const decision = z.object({
  approvalNodes: id,
  /** 3 passes, 4 rejects. */
  status: z.literal([3, 4]),
  remark: text(500),
})

/** A record that was loaded comes back with its version, which tells what its writer has read. */
export const version = z.coerce.number().optional()
