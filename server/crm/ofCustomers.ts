import type { SessionUser } from '../../src/api/records/session'
import type { Records, Stored } from '../records'
import type { Services } from '../services'
import { customersOf } from './customers'

/**
 * Whoever reads a customer reads these records of it, which questions find as this kind. Whoever changes it changes
 * them, unless the kind says otherwise.
 */
export function addToCustomers<T extends { customerId: string }>(
  services: Services,
  kind: string,
  records: Records<T>,
  change?: (record: Stored<T>, user: SessionUser) => boolean,
) {
  const { access, search } = services
  access.add(kind, {
    find: id => records.get(id),
    read: ({ customerId }, user) => access.canRead(customerId, user),
    change: change ?? (({ customerId }, user) => access.canChange(customerId, user)),
  })
  search.add(kind, { records, readable: customersOf(services).readable })
}
