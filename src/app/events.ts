import mitt from 'mitt'
import { onScopeDispose } from 'vue'

/** What pages tell each other without waiting for an answer. */
export type AppEvents = {
  /** A chat page came back to the top: files sent from WeChat may have arrived. */
  chatShown: void
  /** Messages were pinned, unpinned or confirmed. */
  pinsChanged: void
  /** The user has changed something on another phone, or hears that somebody has: lists and numbers may be old. */
  work: void
  /** The text of a recalled message goes back into the input. */
  reEdit: { text: string; atUserList?: string[] }
  /** A message is being answered: the input awaits the text. */
  replyBegun: void
  /** Mentions someone in the message being written. */
  mentionUser: { text: string; userIds: string[] }
  /** Makes the tab with this index the current one, while the tab page shows. */
  openTab: number
  /** The user has started an approval. */
  newApproval: void
  /** The user has written a work order. */
  newWorkOrder: void
}

const events = mitt<AppEvents>()

export const emitAppEvent = events.emit

/** What lists had to hear that were not there: after a reload, the page under a form opens when that one is saved. */
const unheard = new Set<'newApproval' | 'newWorkOrder'>()

/** Tells the list to which the user returns, also when it has yet to open. */
export function emitWhenListening(name: 'newApproval' | 'newWorkOrder') {
  if (events.all.get(name)?.length) emitAppEvent(name)
  else unheard.add(name)
}

/** Listens until the calling component goes. */
export function onAppEvent<Name extends keyof AppEvents>(
  name: Name,
  listener: (value: AppEvents[Name]) => void,
) {
  if (unheard.delete(name as never)) listener(undefined as never)
  events.on(name, listener)
  onScopeDispose(() => events.off(name, listener))
}
