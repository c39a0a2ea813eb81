import type { SessionUser } from '../../src/api/records/session'
import type { SearchedKind } from '../ai/sources'
import { Refused } from '../http/responses'
import type { Filter, Records, Stored } from '../storage/records'
import type { SearchConfig } from '../search'
import type { Services } from '../services'
import { customersOf } from './customers'

/**
 * Registers records that belong to customers, for permissions and searches. By default, the permissions for the
 * customer apply. Returns a function that finds a record, or refuses.
 */
export function registerCustomerRecords<T extends { customerId: string }>(
  services: Services,
  kind: SearchedKind,
  records: Records<T>,
  {
    change,
    ...searchConfig
  }: Pick<SearchConfig<T>, 'dayField' | 'firstDayField' | 'state' | 'show'> & {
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
  search.add(kind, { records, readable: customers.readable, ...searchConfig })

  const renameJob = `${kind} of renamed customer`
  customers.onRename(customerId =>
    jobQueue.enqueueAll(renameJob, records.ids({ where: { customerId } } as Filter<T>)),
  )
  // Saving a record updates the customer's name in its search texts.
  jobQueue.on(renameJob, id => records.change(id, {}))

  return (me: SessionUser, id: string) => {
    const record = records.get(id)
    if (!record) throw new Refused(`该${kind}不存在或您无权查看`)
    customers.find(me, record.customerId)
    return record
  }
}
