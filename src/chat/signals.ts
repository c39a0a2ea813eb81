import { randomId } from '@/platform/randomId'
import type { NewSignal, Signal } from './client/types'
import { askClient, currentClient, onChat } from './currentClient'

/**
 * Sends and receives signals of one kind. `Data` is sent with a signal, `EndData` when somebody ends it. Sender and
 * receiver use the same kind: `const calls = signalsOf<Call, CallEnd>('call')`. The server sends them with
 * `chat.signals.send`.
 */
export function signalsOf<Data, EndData = null>(kind: string) {
  type KindSignal = Signal<Data, EndData>
  const ofThisKind = (handler: (signal: KindSignal) => void) => (event: { data: Signal }) => {
    if (event.data.kind === kind) handler(event.data as KindSignal)
  }
  return {
    async send(signal: Omit<NewSignal<Data>, 'kind'>) {
      const newSignal = { ID: randomId(), ...signal, kind }
      return (await askClient(client => client.sendSignal(newSignal))).data as KindSignal
    },
    end: async (ID: string, data: EndData) =>
      (await askClient(client => client.endSignal(ID, data))).data as KindSignal,
    /**
     * Calls `handler` for each received signal until the calling component is unmounted. Begins with those that are
     * already active.
     */
    onReceived(handler: (signal: KindSignal) => void) {
      onChat('signalReceived', ofThisKind(handler))
      for (const data of currentClient()?.activeSignals() ?? []) ofThisKind(handler)({ data })
    },
    /**
     * Calls `handler` when a received or sent signal ends. `end` is missing if the signal has expired or the server
     * was restarted.
     */
    onEnded: (handler: (signal: KindSignal) => void) => onChat('signalEnded', ofThisKind(handler)),
  }
}
