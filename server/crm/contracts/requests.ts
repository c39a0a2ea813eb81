import { z } from 'zod'
import { listQuery } from '../../answers'
import { day, files, filled, id, idOrNone, moment } from '../../fields'
import { decision } from '../requests'

export const contractForm = z.object({
  contractId: idOrNone,
  title: filled(100),
  contractCode: filled(50),
  salesman: id,
  customerId: id,
  contactsId: id,
  /** "1" on paper, "2" signed electronically. */
  contractType: z.literal(['1', '2']),
  appendix: files.refine(Boolean, '请上传合同附件'),
  /** One of the customer's contacts, or a name that somebody typed. */
  signedOtherParty: filled(100),
  ourSignatory: id,
  contactInfoSignatory: filled(200),
  dateSigned: day,
  paymentMethod: filled(200),
  paymentDate: day,
  amount: z.coerce.number().min(0).max(1e12),
})
export type ContractForm = z.output<typeof contractForm>

const dayOf = moment.transform(time => time.slice(0, 10)).optional()
export const contractSearch = listQuery({
  queryType: z.coerce.number().default(5),
  customerId: id.optional(),
  title: z.string().max(100).optional(),
  contractType: z.string().max(1).optional(),
  signedStartTime: dayOf,
  signedEndTime: dayOf,
})
export type ContractSearch = z.output<typeof contractSearch>

export const contractDecision = decision.extend({ contractId: id })
