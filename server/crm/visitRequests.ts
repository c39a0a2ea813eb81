import { z } from 'zod'
import { listQuery } from '../http/responses'
import { requiredText, id, idOrNone, idsOrNone, moment, oneOf, text } from '../http/fields'
import { coordinateOrNone } from './commonFields'

/** Colleagues who are invited to join a visit. Each gets a message. */
const maxPeers = 100

export const visitForm = z.object({
  visitingRecordId: idOrNone,
  customerId: id,
  customerContactId: id,
  startTime: moment,
  endTime: moment,
  peerPeopleIds: idsOrNone.refine(people => people.length <= maxPeers, `同行人不能超过${maxPeers}人`),
  purpose: requiredText(1000),
  /** 1: in the same city, 2: in another one. */
  addressType: oneOf(1, 2),
  address: requiredText(300),
  latitude: coordinateOrNone,
  longitude: coordinateOrNone,
  result: text(5000),
  workflowId: id,
})
export type VisitForm = z.output<typeof visitForm>

export const visitSearch = listQuery({
  purpose: z.string().max(100).optional(),
  customerId: id.optional(),
  /** The user who planned the visit. */
  createId: id.optional(),
  /** An invited colleague. */
  peerPeopleId: id.optional(),
})
export type VisitSearch = z.output<typeof visitSearch>

export const peerAnswerForm = z.object({
  visitingRecordId: id,
  peerPeopleId: id,
  /** 1: comes along, 2: doesn't. */
  confirmStatus: z.literal([1, 2]),
  confirmResult: text(500),
  workflowId: idOrNone,
})
export type PeerAnswer = z.output<typeof peerAnswerForm>
