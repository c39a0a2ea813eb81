import type { Records } from '../records'
import type { Services } from '../services'

/** Whoever reads or changes a customer does so with these records of it, which questions find as this kind. */
export function addToCustomers<T extends { customerId: string }>(
  { access, search, people }: Services,
  kind: string,
  records: Records<T>,
) {
  access.add(kind, {
    find: id => records.get(id),
    read: ({ customerId }, user) => access.canRead(customerId, user),
    change: ({ customerId }, user) => access.canChange(customerId, user),
  })
  search.add(kind, {
    records,
    readable: ({ userId, companyId }) =>
      people.isColleague(userId, companyId) ? { company: companyId } : [],
  })
}
