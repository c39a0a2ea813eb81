import { randomId } from '@/platform/randomId'
import type { NewSignal, Signal } from './client/types'
import { askClient, currentClient, onChat } from './currentClient'

/**
 * Signals of one kind, with what they carry and what their end says. Both sides name the same kind:
 * `const calls = signalsOf<Call, CallEnd>('call')`. The company server sends them with `chat.signals.send`.
 */
export function signalsOf<Data, EndData = null>(kind: string) {
  type Ours = Signal<Data, EndData>
  const ours = (handler: (signal: Ours) => void) => (event: { data: Signal }) => {
    if (event.data.kind === kind) handler(event.data as Ours)
  }
  return {
    async send(signal: Omit<NewSignal<Data>, 'kind'>) {
      const whole = { ID: randomId(), ...signal, kind }
      return (await askClient(client => client.sendSignal(whole))).data as Ours
    },
    end: async (ID: string, data: EndData) =>
      (await askClient(client => client.endSignal(ID, data))).data as Ours,
    /**
     * Hears of those that arrive, as long as the calling component stands, and first of those that were there
     * before it.
     */
    onReceived(handler: (signal: Ours) => void) {
      onChat('signalReceived', ours(handler))
      for (const data of currentClient()?.standingSignals() ?? []) ours(handler)({ data })
    },
    /** Hears of the end of those that arrived or were sent here; without `end` their time ran out. */
    onEnded: (handler: (signal: Ours) => void) => onChat('signalEnded', ours(handler)),
  }
}
