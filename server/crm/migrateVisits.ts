import { approvalRecords } from '../approvals/approvalRecords'
import type { Services } from '../services'
import { contactsOf } from './contacts'
import { customersOf } from './customers'
import { visitsOf, type Visit } from './visits'

/** Earlier versions stored names instead of ids, and the purpose only in the approval. */
type OldVisit = Partial<Record<'customerName' | 'personnelName', string>>

export function migrateVisits(services: Services, companyId: string) {
  const { records } = visitsOf(services)
  for (const visit of records.list({ companyId })) {
    if (visit.customerId) continue
    const { customerName, personnelName } = visit as OldVisit
    const approval = approvalRecords(services).get(visit.workflowId)
    const customerId = customersOf(services).records.find({ companyId, where: { customerName } })?.id ?? ''
    const contact = contactsOf(services).records.find({ where: { customerId, personnelName } })
    const trip = approval?.AdOutingRecord ?? approval?.AdBusinessTripRecord
    records.change(visit.id, {
      customerId,
      customerContactId: contact?.id ?? '',
      purpose: trip?.reason ?? '',
      addressType: approval?.AdBusinessTripRecord ? 2 : 1,
      latitude: Number(visit.latitude),
      longitude: Number(visit.longitude),
      result: '',
    } satisfies Partial<Visit>)
  }
}
