import { z } from 'zod'
import { id, text } from '../http/fields'

/** An integer from 1 to `max`. */
export const upTo = (max: number) => z.coerce.number().int().min(1).max(max)
/** For optional fields: an integer up to `max`, or an empty text. */
export const upToOrNone = (max: number) =>
  z
    .union([z.literal('').nullable(), z.coerce.number().int().min(0).max(max)])
    .optional()
    .transform(value => value || ('' as const))

/** In degrees. Empty if no place is chosen. */
export const coordinateOrNone = z
  .union([z.literal('').nullable(), z.coerce.number().min(-180).max(180)])
  .optional()
  .transform(value => value ?? ('' as const))

export const decision = z.object({
  approvalNodes: id,
  /** 3: passed, 4: rejected. */
  status: z.literal([3, 4]),
  remark: text(500),
})

/** The version of the record that the user has edited. */
export const version = z.coerce.number().optional()
