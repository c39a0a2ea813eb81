import mitt from 'mitt'
import { onScopeDispose } from 'vue'

export type AppEvents = {
  /** A chat page was opened or is on top again. New files from WeChat may have arrived. */
  chatShown: void
  /** The user has pinned or unpinned a message, or hidden a pinned one by confirming it. */
  pinsChanged: void
  /** Data that concerns the user was changed by somebody else or on another phone: lists and counts may be outdated. */
  work: void
  /** Puts the text of a recalled message back into the input. */
  reEdit: { text: string; atUserList?: string[] }
  /** The user is replying to a message: the input gets the focus. */
  replyBegun: void
  /** Adds a mention to the message that is being written. */
  mentionUser: { text: string; userIds: string[] }
  /** Selects the tab with this index, if the page with the tabs is on top. */
  openTab: number
  newApproval: void
  newWorkOrder: void
}

const events = mitt<AppEvents>()

export const emitAppEvent = events.emit

/**
 * Events that no list page has received yet. After a reload of the app on a form, the list page only opens when the
 * form closes.
 */
const undelivered = new Set<'newApproval' | 'newWorkOrder'>()

/** Emits an event now or, if no list page is listening, as soon as one does. */
export function emitWhenListening(name: 'newApproval' | 'newWorkOrder') {
  if (events.all.get(name)?.length) emitAppEvent(name)
  else undelivered.add(name)
}

/** Listens until the calling component is unmounted. */
export function onAppEvent<Name extends keyof AppEvents>(
  name: Name,
  listener: (value: AppEvents[Name]) => void,
) {
  if (undelivered.delete(name as never)) listener(undefined as never)
  events.on(name, listener)
  onScopeDispose(() => events.off(name, listener))
}
