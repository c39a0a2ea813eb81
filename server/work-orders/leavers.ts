import { formatDate } from '../../src/app/dates'
import { inherit } from '../leavers'
import type { Services } from '../services'
import { distinct } from './occurrences'
import type { WorkOrders } from './workOrders'

/** What somebody who leaves has given others to do goes to the next one up, and who gave them something hears of it. */
export function inheritWorkOrders(services: Services, { occurrences, series }: WorkOrders) {
  const { people, agenda, chat, now } = services
  inherit(services, '工单', occurrences.records, {
    open: { where: { status: [1, 2, 3, 6], isForSelf: false } },
  })
  inherit(services, '重复工单', series.orders, {
    open: {
      where: { isRepetition: 2 },
      // Those that still go on when they are asked for.
      get any() {
        return [{ hasLimit: 2 }, { endTime: { from: formatDate(now()) } }]
      },
    },
  })

  people.onLeave(leaver => agenda.set('principal left', leaver, now()))
  agenda.on('principal left', leaver => {
    const open = occurrences.records.list({
      people: { person: leaver, role: 'principal', state: [1, 2, 6] },
    })
    for (const initiator of distinct(open.map(({ createId }) => createId))) {
      const theirs = open.filter(({ createId }) => createId === initiator)
      const titles = distinct(theirs.map(({ title }) => `“${title}”`))
      const more = titles.length > 3 ? `等` : ''
      const text = `${people.nameOf(leaver)}，请转派其负责的工单：${titles.slice(0, 3).join('、')}${more}`
      chat.write(initiator, text)
    }
  })
}
