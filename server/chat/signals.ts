import { administrator } from '../../src/api/records/chat'
import type { NewSignal, Signal } from '../../src/chat/client/types'
import { newId } from '../storage/records'
import type { Phone, Phones } from './phones'
import { notAllowed, notFound } from './refusals'

/** Milliseconds. */
export const longestSignal = 10 * 60_000

/** Of one person. */
const mostStanding = 50

type Sender = Partial<Pick<Signal, 'from' | 'fromDevice'>>

/** What is told to people at once and stored nowhere, until its time has run out. */
export class Signals {
  private readonly standing = new Map<string, Signal>()

  constructor(
    private readonly phones: Phones,
    private readonly now: () => number,
  ) {}

  /** Without a sender it comes from the company. Sent again with the same `ID` it stays one signal. */
  send<Data>({ lasts, ...fields }: NewSignal<Data> & Sender) {
    this.forget()
    const { ID = newId(), from = administrator, fromDevice = '' } = fields
    const known = this.standing.get(ID)
    if (known && known.from !== from) throw notAllowed('编号已被使用')
    if (known) return known
    if (from !== administrator && this.by(from) >= mostStanding) throw notAllowed('操作过于频繁，请稍后再试')
    const signal: Signal = { ...fields, ID, from, fromDevice, until: this.now() + lasts }
    this.standing.set(ID, signal)
    this.tellReceiver(signal)
    return signal
  }

  /** The first end holds. Both sides hear of it. */
  end(ID: string, end: NonNullable<Signal['end']> = { by: administrator, device: '', data: null }) {
    this.forget()
    const signal = this.standing.get(ID)
    if (!signal || ![signal.from, signal.to, administrator].includes(end.by)) throw notFound('已结束')
    if (signal.end) return signal
    signal.end = end
    this.tellReceiver(signal)
    if (signal.fromDevice) this.phones.tellDevice(signal.from, signal.fromDevice, { event: 'signal', signal })
    return signal
  }

  /** What a phone has to know when it connects. */
  of({ user, device }: Phone) {
    this.forget()
    return [...this.standing.values()].filter(
      ({ from, fromDevice, to, toDevice }) =>
        (to === user && (!toDevice || toDevice === device)) || (from === user && fromDevice === device),
    )
  }

  private by = (sender: string) => [...this.standing.values()].filter(({ from }) => from === sender).length

  private tellReceiver(signal: Signal) {
    const { to, toDevice } = signal
    if (toDevice) this.phones.tellDevice(to, toDevice, { event: 'signal', signal })
    else this.phones.tell(to, { event: 'signal', signal })
  }

  private forget() {
    for (const { ID, until } of this.standing.values()) if (until <= this.now()) this.standing.delete(ID)
  }
}
