import { administrator } from '../../src/api/records/chat'
import type { NewSignal, Signal } from '../../src/chat/client/types'
import { newId } from '../storage/records'
import type { Phone, Phones } from './phones'
import { notAllowed, notFound } from './refusals'

/** In ms. */
export const maxSignalLifetime = 10 * 60_000

/** Per user. */
const maxActiveSignals = 50

type Sender = Partial<Pick<Signal, 'from' | 'fromDevice'>>

/** Short-lived events for phones, such as a ringing call. They are only kept in memory. */
export class Signals {
  private readonly activeSignals = new Map<string, Signal>()

  constructor(
    private readonly phones: Phones,
    private readonly now: () => number,
  ) {}

  /** By default, the sender is the company. A retry with the same `ID` changes nothing. */
  send<Data>({ lasts, ...fields }: NewSignal<Data> & Sender) {
    this.dropExpired()
    const { ID = newId(), from = administrator, fromDevice = '' } = fields
    const existing = this.activeSignals.get(ID)
    if (existing && existing.from !== from) throw notAllowed('编号已被使用')
    if (existing) return existing
    if (from !== administrator && this.countFrom(from) >= maxActiveSignals)
      throw notAllowed('操作过于频繁，请稍后再试')
    const signal: Signal = { ...fields, ID, from, fromDevice, until: this.now() + lasts }
    this.activeSignals.set(ID, signal)
    this.sendToReceiver(signal)
    return signal
  }

  /** Ends a signal and notifies its receiver and the phone that sent it. Ending it again changes nothing. */
  end(ID: string, end: NonNullable<Signal['end']> = { by: administrator, device: '', data: null }) {
    this.dropExpired()
    const signal = this.activeSignals.get(ID)
    if (!signal || ![signal.from, signal.to, administrator].includes(end.by)) throw notFound('已结束')
    if (signal.end) return signal
    signal.end = end
    this.sendToReceiver(signal)
    if (signal.fromDevice)
      this.phones.sendToDevice(signal.from, signal.fromDevice, { event: 'signal', signal })
    return signal
  }

  /** The signals that a phone needs when it connects. */
  forPhone({ user, device }: Phone) {
    this.dropExpired()
    return [...this.activeSignals.values()].filter(
      ({ from, fromDevice, to, toDevice }) =>
        (to === user && (!toDevice || toDevice === device)) || (from === user && fromDevice === device),
    )
  }

  private countFrom = (sender: string) =>
    [...this.activeSignals.values()].filter(({ from }) => from === sender).length

  private sendToReceiver(signal: Signal) {
    const { to, toDevice } = signal
    if (toDevice) this.phones.sendToDevice(to, toDevice, { event: 'signal', signal })
    else this.phones.sendToUser(to, { event: 'signal', signal })
  }

  private dropExpired() {
    for (const { ID, until } of this.activeSignals.values())
      if (until <= this.now()) this.activeSignals.delete(ID)
  }
}
