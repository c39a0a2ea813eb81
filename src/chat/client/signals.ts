import type { Signal } from './types'

/** Signals that this app has told of, by device and id: a later client does not ring again. */
const told = new Set<string>()

/** The signals that this device got or sent and that have not ended. */
export class StandingSignals {
  private readonly held = new Map<string, { signal: Signal; timer: ReturnType<typeof setTimeout> }>()

  constructor(
    private readonly device: string,
    private readonly now: () => number,
    private readonly handlers: Record<'onReceived' | 'onEnded', (signal: Signal) => void>,
  ) {}

  /** A new one, or one that has changed: each is told of once at its beginning and once at its end. */
  take = (signal: Signal) => {
    const { ID, until } = signal
    if (signal.end) return this.end(signal)
    if (this.held.has(ID) || until <= this.now()) return
    this.held.set(ID, { signal, timer: setTimeout(() => this.end(signal), until - this.now()) })
    const name = `${this.device} ${ID}`
    if (signal.fromDevice === this.device || told.has(name)) return
    told.add(name)
    this.handlers.onReceived(signal)
  }

  private end(signal: Signal) {
    const held = this.held.get(signal.ID)
    if (!held) return
    clearTimeout(held.timer)
    this.held.delete(signal.ID)
    this.handlers.onEnded(signal)
  }

  /** All that the service knows of: what is missing there has ended while there was no line. */
  renew(all: Signal[]) {
    const known = new Set(all.map(({ ID }) => ID))
    for (const [ID, { signal }] of this.held) if (!known.has(ID)) this.end(signal)
    all.forEach(this.take)
  }

  /** Those of others. */
  received = () =>
    [...this.held.values()].flatMap(({ signal }) => (signal.fromDevice === this.device ? [] : signal))

  clear() {
    for (const { timer } of this.held.values()) clearTimeout(timer)
    this.held.clear()
  }
}
