import type { ChatContext } from '../chatContext'
import { isSelectable } from '../messages/useMessages'

/** Lets the user choose several messages. */
export function startChoosing(chat: ChatContext) {
  chat.selecting = true
}

/** The chosen messages as they are shown, oldest first. Those recalled or hidden meanwhile don't count. */
export const chosenMessages = ({ messages }: ChatContext) =>
  messages.shown.filter(message => message.check && isSelectable(message))

/** Whether all that can be chosen are. */
export function hasAllChosen({ messages }: ChatContext) {
  const selectable = messages.shown.filter(isSelectable)
  return selectable.length > 0 && selectable.every(({ check }) => check)
}

/** Chooses all that are shown, or none. */
export function toggleAll(chat: ChatContext) {
  const check = !hasAllChosen(chat)
  const shown = new Set(chat.messages.shown)
  chat.messages.setMarks({ check }, message => shown.has(message) && isSelectable(message))
}

/** Ends the choosing: the input comes back where the chat has one. */
export function endChoosing(chat: ChatContext) {
  chat.selecting = false
  chat.messages.setMarks({ check: false }, ({ check }) => check === true)
}
