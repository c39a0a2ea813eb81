import type { ChatContext } from '../chatContext'
import { isSelectable } from '../messages/useMessages'

export function startSelecting(chat: ChatContext) {
  chat.selecting = true
}

/** The selected messages, oldest first, without those that were recalled or hidden since. */
export const selectedMessages = ({ messages }: ChatContext) =>
  messages.visible.filter(message => message.check && isSelectable(message))

export function isAllSelected({ messages }: ChatContext) {
  const selectable = messages.visible.filter(isSelectable)
  return selectable.length > 0 && selectable.every(({ check }) => check)
}

/** Selects all visible messages or, if all are selected, none. */
export function toggleAll(chat: ChatContext) {
  const check = !isAllSelected(chat)
  const shown = new Set(chat.messages.visible)
  chat.messages.setRowState({ check }, message => shown.has(message) && isSelectable(message))
}

export function endSelecting(chat: ChatContext) {
  chat.selecting = false
  chat.messages.setRowState({ check: false }, ({ check }) => check === true)
}
