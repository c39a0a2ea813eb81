import type { SessionUser } from '../../src/api/records/session'
import type { SearchedKind } from '../ai/sources'
import { Refused } from '../http/responses'
import type { Filter, Records, Stored } from '../storage/records'
import type { SearchConfig } from '../search'
import type { Services } from '../services'
import { customersOf } from './customers'

/**
 * Whoever reads a customer reads these records of it, which questions find as this kind. Whoever changes it changes
 * them, unless the kind says otherwise. Yields the function that finds one for whoever asks, or refuses.
 */
export function registerCustomerRecords<T extends { customerId: string }>(
  services: Services,
  kind: SearchedKind,
  records: Records<T>,
  {
    change,
    ...shown
  }: Pick<SearchConfig<T>, 'dayField' | 'state' | 'show'> & {
    change?: (record: Stored<T>, user: SessionUser) => boolean
  } = {},
) {
  const { access, search, jobQueue } = services
  const customers = customersOf(services)
  access.add(kind, {
    find: id => records.get(id),
    read: ({ customerId }, user) => access.canRead(customerId, user),
    change: change ?? (({ customerId }, user) => access.canChange(customerId, user)),
  })
  search.add(kind, { records, readable: customers.readable, ...shown })

  const ofRenamed = `${kind} of renamed customer`
  customers.onRename(customerId =>
    jobQueue.enqueueAll(ofRenamed, records.ids({ where: { customerId } } as Filter<T>)),
  )
  // Saved again, it is found by the new name.
  jobQueue.on(ofRenamed, id => records.change(id, {}))

  return (me: SessionUser, id: string) => {
    const record = records.get(id)
    if (!record) throw new Refused(`该${kind}不存在或您无权查看`)
    customers.find(me, record.customerId)
    return record
  }
}
