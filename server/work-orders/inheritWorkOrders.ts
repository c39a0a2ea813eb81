import { formatDate } from '../../src/app/formatting/dates'
import { askToReassign, inherit } from '../leavers'
import type { Services } from '../services'
import { distinct, type Occurrences } from './occurrences'
import type { Series } from './series'

/**
 * Successors take over unfinished work orders that leavers gave to others. Initiators are asked to reassign those
 * assigned to leavers.
 */
export function inheritWorkOrders(services: Services, occurrences: Occurrences, series: Series) {
  const { now } = services
  inherit(services, '工单', occurrences.records, {
    openRecords: { where: { status: [1, 2, 3, 6], isForSelf: false } },
  })
  const unfinishedSeries = () => ({
    where: { isRepetition: 2 },
    any: [{ hasLimit: 2 }, { endTime: { from: formatDate(now()) } }],
  })
  inherit(services, '重复工单', series.orders, {
    openRecords: initiatorId => ({
      ...unfinishedSeries(),
      exceptIds: series.orders
        .list({ ...unfinishedSeries(), ownerId: initiatorId })
        .flatMap(({ id, principal, carbon }) =>
          [...principal, ...carbon].every(person => person === initiatorId) ? id : [],
        ),
    }),
  })

  /** Repeating work orders of an assignee, also if no occurrence is open. */
  function recurringOrdersOf(principalId: string) {
    const person = { person: principalId, role: 'principal' }
    const recurring = occurrences.records.pluck(['workOrderId'], {
      people: person,
      where: { isRepetition: 2 },
    })
    const ids = distinct(recurring.map(({ workOrderId }) => workOrderId))
    return series.orders
      .list({ ...unfinishedSeries(), where: { id: ids, isRepetition: 2, type: 3 } })
      .filter(order => order.principal.includes(principalId))
  }

  askToReassign(services, '请转派其负责的工单', leaverId => {
    const openForLeaver = { person: leaverId, role: 'principal', state: [1, 2, 6] }
    // Notes and questions have other types, and need no reassignment.
    const open = occurrences.records.pluck(['title', 'createId'], {
      people: openForLeaver,
      where: { type: 3 },
    })
    return [...recurringOrdersOf(leaverId), ...open].map(({ title, createId }) => ({
      title,
      assignerId: createId,
    }))
  })
}
