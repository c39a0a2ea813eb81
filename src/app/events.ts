import { onScopeDispose } from 'vue'

/** What pages tell each other without an answer in mind: "this changed, load it again". */
export interface AppEvents {
  /** A chat page came back to the top: files sent from WeChat may have arrived. */
  refreshWeiXinList: void
  refreshTopMsg: void
  /** The text of a recalled message goes back into the input. */
  reEdit: string
  /** Mentions someone in the message being written. */
  handelAtUser: { text: string; userIds: string[] }
  /** Makes the tab with this index the current one, while the tab page shows. */
  pageNumChange: number
  /** The user comes back from an assistant's chat. */
  refreshAiChat: void
}

type Listener = (value: never) => void
const listeners = new Map<keyof AppEvents, Set<Listener>>()

export function emitApp<Name extends keyof AppEvents>(
  name: Name,
  ...[value]: AppEvents[Name] extends void ? [] : [AppEvents[Name]]
) {
  listeners.get(name)?.forEach(listener => listener(value as never))
}

/** Listens until the calling component goes. */
export function onApp<Name extends keyof AppEvents>(name: Name, listener: (value: AppEvents[Name]) => void) {
  const all = listeners.get(name) ?? new Set()
  listeners.set(name, all.add(listener as Listener))
  onScopeDispose(() => all.delete(listener as Listener))
}
