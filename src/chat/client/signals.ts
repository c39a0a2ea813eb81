import type { Signal } from './types'

/** Device and id of each signal that was reported, so that a new client doesn't ring again. */
const reportedSignals = new Set<string>()

/** Signals from and to this device that have not ended. */
export class ActiveSignals {
  private readonly active = new Map<string, { signal: Signal; timer: ReturnType<typeof setTimeout> }>()

  constructor(
    private readonly device: string,
    private readonly now: () => number,
    private readonly handlers: Record<'onReceived' | 'onEnded', (signal: Signal) => void>,
  ) {}

  /**
   * Handles a new or changed signal. Calls `onReceived` once for each signal from another device, and `onEnded` when
   * an active one ends.
   */
  handle = (signal: Signal) => {
    const { ID, until } = signal
    if (signal.end) return this.end(signal)
    if (this.active.has(ID) || until <= this.now()) return
    this.active.set(ID, { signal, timer: setTimeout(() => this.end(signal), until - this.now()) })
    const name = `${this.device} ${ID}`
    if (signal.fromDevice === this.device || reportedSignals.has(name)) return
    reportedSignals.add(name)
    this.handlers.onReceived(signal)
  }

  private end(signal: Signal) {
    const existing = this.active.get(signal.ID)
    if (!existing) return
    clearTimeout(existing.timer)
    this.active.delete(signal.ID)
    this.handlers.onEnded(signal)
  }

  /** Replaces the signals by the service's list. Signals that are missing from the list have ended. */
  replaceAll(all: Signal[]) {
    const activeIds = new Set(all.map(({ ID }) => ID))
    for (const [ID, { signal }] of this.active) if (!activeIds.has(ID)) this.end(signal)
    all.forEach(this.handle)
  }

  /** Active signals from other devices. */
  received = () =>
    [...this.active.values()].flatMap(({ signal }) => (signal.fromDevice === this.device ? [] : signal))

  clear() {
    for (const { timer } of this.active.values()) clearTimeout(timer)
    this.active.clear()
  }
}
