import { grouped } from './people'
import type { Filter, Records, Stored } from './records'
import { briefTitles } from './texts'
import { domain, type Services } from './services'

interface Heritage {
  /** How the successor's text calls them. */
  name: string
  /** What is still open of someone. */
  ofLeaver: (leaver: string) => string[]
}

/** How one kind of record goes from who has left to the next one up. */
export interface Inheritance<T> {
  /**
   * What is still open, for some kinds by the `userId` of who has begun it; without it all that they have begun.
   * With an `owner` it looks for others than those that the leaver has begun.
   */
  open?: Filter<T> | ((leaver: string) => Filter<T>)
  /** The `userId` of who goes on with it so far, if that is not who has begun it. */
  holder?: (record: Stored<T>) => string
  /** For records that keep their author's name. Without it the successor has it as if it were their own. */
  give?: (record: Stored<T>, successor: string) => unknown
}

/** What somebody who leaves has not finished. */
interface Task {
  title: string
  /** The `userId` of who can give it to somebody else. */
  giver?: string
}

/** Who goes on with the work of people who have left. */
class Leavers {
  readonly kinds: Heritage[] = []
  readonly tasks: { request: string; of: (leaver: string) => Task[] }[] = []

  constructor(private readonly services: Services) {
    const { people, agenda } = services
    people.onLeave(leaver => agenda.set('leaver', leaver, services.now()))
    agenda.on('leaver', leaver => this.handOver(leaver))
    people.onLeave(leaver => agenda.set('principal left', leaver, services.now()))
    agenda.on('principal left', leaver => this.giveBack(leaver))
  }

  addTasks(request: string, of: (leaver: string) => Task[]) {
    this.tasks.push({ request, of })
  }

  /** Each giver gets one text for all of a kind. */
  private giveBack(leaver: string) {
    const { people, chat } = this.services
    for (const { request, of } of this.tasks)
      for (const [giver, tasks] of grouped(of(leaver), ({ giver }) => giver)) {
        // Their successor gets a text about it.
        if (!giver || giver === leaver) continue
        const titles = briefTitles(tasks.map(({ title }) => title))
        chat.write(giver, `${people.nameOf(leaver)}，${request}：${titles}`)
      }
  }

  add<T extends object>(
    name: string,
    records: Records<T>,
    {
      open,
      holder = ({ createId }) => createId,
      give = ({ id }, successor) => records.handOver(id, successor),
    }: Inheritance<T> = {},
  ) {
    const { people, agenda } = this.services
    const isOpen = typeof open === 'function' ? open : () => open
    this.kinds.push({ name, ofLeaver: leaver => records.ids({ owner: leaver, ...isOpen(leaver) }) })
    agenda.on(this.entryOf(name), subject => {
      const [id, leaver] = subject.split(' ')
      const record = records.get(id)
      // Somebody may have taken it over meanwhile.
      const successor = record && holder(record) === leaver && people.successorOf(leaver)
      if (successor) give(record, successor)
    })
  }

  private readonly entryOf = (name: string) => `${name} of leaver`

  /** The successor gets one text for all that has come. */
  private handOver(leaver: string) {
    const { people, agenda, chat } = this.services
    const successor = people.successorOf(leaver)
    if (!successor) return
    const parts = this.kinds.flatMap(({ name, ofLeaver }) => {
      const ids = ofLeaver(leaver)
      agenda.forEach(
        this.entryOf(name),
        ids.map(id => `${id} ${leaver}`),
      )
      return ids.length ? `${name}${ids.length}个` : []
    })
    if (!parts.length) return
    const name = people.accounts.get(leaver)!.nickName
    chat.write(successor, `${name}已离职，其工作由您继续处理：${parts.join('、')}`)
  }
}

export const leaversOf = domain(services => new Leavers(services))

/**
 * What somebody who leaves has begun goes to the next one up: lists, buttons, reminders and rights follow by themselves.
 *
 *     inherit(services, '会议', this.records, { open: { where: { status: [0, 1] } } })
 */
export const inherit = <T extends object>(
  services: Services,
  name: string,
  records: Records<T>,
  inheritance?: Inheritance<T>,
) => leaversOf(services).add(name, records, inheritance)

/**
 * Who has given something to somebody who leaves is asked to find another one: `of` names what that one still has to do.
 *
 *     giveBack(services, '请转派其负责的工单', leaver => this.openFor(leaver))
 */
export const giveBack = (services: Services, request: string, of: (leaver: string) => Task[]) =>
  leaversOf(services).addTasks(request, of)

/** For databases in which people have left before all of their work found a successor. */
const again =
  (...kinds: string[]) =>
  ({ people, agenda, now }: Services) => {
    for (const leaver of people.accounts.ids({ where: { gone: true } }))
      for (const kind of kinds) agenda.set(kind, leaver, now())
  }

export const steps = {
  'work of earlier leavers': again('leaver', 'principal left'),
  'guests of earlier leavers': again('leaver'),
  'notes of earlier leavers': again('leaver'),
}
