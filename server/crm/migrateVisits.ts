import { approvalRecords } from '../approvals/approvalRecords'
import type { Services } from '../services'
import { contactsOf } from './contacts'
import { customersOf } from './customers'
import { visitsOf, type Visit } from './visits'

/** Earlier visits knew the customer and the contact by their names, and left the purpose to the approval. */
type Former = Partial<Record<'customerName' | 'personnelName', string>>

/** Gives visits of earlier versions what they lack. */
export function migrateVisits(services: Services, companyId: string) {
  const { records } = visitsOf(services)
  for (const visit of records.list({ companyId })) {
    if (visit.customerId) continue
    const { customerName, personnelName } = visit as Former
    const approval = approvalRecords(services).get(visit.workflowId)
    const customerId = customersOf(services).records.find({ companyId, where: { customerName } })?.id ?? ''
    const contact = contactsOf(services).records.find({ where: { customerId, personnelName } })
    const way = approval?.AdOutingRecord ?? approval?.AdBusinessTripRecord
    records.change(visit.id, {
      customerId,
      customerContactId: contact?.id ?? '',
      purpose: way?.reason ?? '',
      addressType: approval?.AdBusinessTripRecord ? 2 : 1,
      latitude: Number(visit.latitude),
      longitude: Number(visit.longitude),
      result: '',
    } satisfies Partial<Visit>)
  }
}
