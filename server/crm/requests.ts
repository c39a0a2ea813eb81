import { z } from 'zod'
import { listQuery } from '../answers'
import { files, filled, id, idOrNone, text } from '../fields'

/** What the requests of customers, contracts, quotations and orders have in common. */

/** The place of a choice in its list of options. */
export const upTo = (most: number) => z.coerce.number().int().min(1).max(most)
/** An option that may stay open. Forms send it as an empty text. */
export const optional = (most: number) =>
  z
    .union([z.literal('').nullable(), z.coerce.number().int().min(0).max(most)])
    .optional()
    .transform(value => value || ('' as const))

/** A place in degrees, or nowhere yet. */
export const degrees = z
  .union([z.literal('').nullable(), z.coerce.number().min(-180).max(180)])
  .optional()
  .transform(value => value ?? ('' as const))

/** Yuan as they were typed, or nothing. */
const capital = z.preprocess(value => (typeof value === 'number' ? String(value) : value), text(20))

export const decision = z.object({
  approvalNodes: id,
  /** 3 passes, 4 rejects. */
  status: z.literal([3, 4]),
  remark: text(500),
})

/** A record that was loaded comes back with its version, which tells what its writer has read. */
export const version = z.coerce.number().optional()

export const customerForm = z.object({
  customerId: idOrNone,
  customerName: filled(100),
  customerNumber: filled(50),
  customerTypeId: id,
  sourceId: z.coerce.number(),
  industry: id,
  scale: upTo(5),
  progress: upTo(8),
  starLevel: upTo(5),
  followUpPerson: idOrNone,
  settlementMethod: optional(8),
  remark: text(5000),
  region: z.coerce.number(),
  address: text(300),
  latitude: degrees,
  longitude: degrees,
  businessLicense: files,
  website: text(500),
  registeredCapital: capital,
  paidInFunds: capital,
  storeLink: text(500),
  procurementIntention: optional(10),
  dayTurnover: optional(10),
  facsimile: text(50),
  mainProducts: text(5000),
})
export type CustomerForm = z.output<typeof customerForm>

const number = z.coerce.number().optional()
export const customerSearch = listQuery({
  queryType: z.coerce.number(),
  customerName: z.string().max(100).optional(),
  customerTypeId: id.optional(),
  scale: number,
  sourceId: number,
  industry: id.optional(),
  progress: number,
  latitude: number,
  longitude: number,
})
export type CustomerSearch = z.output<typeof customerSearch>

export const customerDecision = decision.extend({ customerId: id })
export const handover = z.object({ customerId: id, followUpPersonId: id })

export const productSearch = listQuery({
  productId: id.optional(),
  productName: z.string().max(100).optional(),
  sku: z.string().max(100).optional(),
  /** With it, a customer's intended products are left out. */
  isExcludeIntentionProduct: z.coerce.number().optional(),
  customerId: id.optional(),
})
export type ProductSearch = z.output<typeof productSearch>
