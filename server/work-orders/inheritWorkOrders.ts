import { formatDate } from '../../src/app/formatting/dates'
import { askToReassign, inherit } from '../leavers'
import type { Services } from '../services'
import { distinct, type Occurrences } from './occurrences'
import type { Series } from './series'

/** What somebody who leaves has given others to do goes to the next one up, and who gave them something hears of it. */
export function inheritWorkOrders(services: Services, occurrences: Occurrences, series: Series) {
  const { now } = services
  inherit(services, '工单', occurrences.records, {
    openRecords: { where: { status: [1, 2, 3, 6], isForSelf: false } },
  })
  const goesOn = () => ({
    where: { isRepetition: 2 },
    any: [{ hasLimit: 2 }, { endTime: { from: formatDate(now()) } }],
  })
  inherit(services, '重复工单', series.orders, {
    openRecords: initiator => ({
      ...goesOn(),
      exceptIds: series.orders
        .list({ ...goesOn(), ownerId: initiator })
        .flatMap(({ id, principal, carbon }) =>
          [...principal, ...carbon].every(person => person === initiator) ? id : [],
        ),
    }),
  })

  /** What comes back to somebody, also while nothing of it is open. */
  function repeatedFor(principal: string) {
    const person = { person: principal, role: 'principal' }
    const known = occurrences.records.pluck(['workOrderId'], { people: person, where: { isRepetition: 2 } })
    const ids = distinct(known.map(({ workOrderId }) => workOrderId))
    return series.orders
      .list({ ...goesOn(), where: { id: ids, isRepetition: 2, type: 3 } })
      .filter(order => order.principal.includes(principal))
  }

  askToReassign(services, '请转派其负责的工单', leaver => {
    const left = { person: leaver, role: 'principal', state: [1, 2, 6] }
    // Notes and questions ask for nothing.
    const open = occurrences.records.pluck(['title', 'createId'], { people: left, where: { type: 3 } })
    return [...repeatedFor(leaver), ...open].map(({ title, createId }) => ({ title, assignerId: createId }))
  })
}
