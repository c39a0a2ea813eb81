import { CODE, TYPES } from '../../src/chat/client/types'
import type { Chat } from './chat'
import type { Phone } from './phones'
import { ChatRefusal, notAllowed } from './refusals'
import { groupThread, type MessageDraft } from './threads'

/** Throws if the receiver has left the company or has blocked the sender. */
export function checkReachable({ profiles, friends }: Chat, from: string, to: string) {
  if (!profiles.isActive(to)) throw new ChatRefusal(CODE.UNKNOWN_RECEIVER, '该人员未启用聊天功能')
  if (friends.isBlocked(to, from)) throw new ChatRefusal(CODE.BLOCKED, '消息已发出，但被对方拒收了')
}

/** Sends a message from a phone, if the user may send it. A retry doesn't send it twice. */
export function sendMessage(chat: Chat, draft: MessageDraft, phone: Phone) {
  const { threads } = chat
  const { ID, from, to, conversationType } = draft
  const existing = threads.byId(ID)
  if (existing && existing.sender !== from) throw notAllowed('消息编号已被使用')
  if (!existing) {
    if (conversationType === TYPES.GROUP) threads.requireMember(from, groupThread(to))
    else checkReachable(chat, from, to)
  }
  const row = existing ?? threads.append(draft, { exceptPhone: phone })
  const view = threads.view(from, row.thread)
  return {
    message: threads.toWireMessage(row, from),
    // The phone needs the last message only after a retry, when there may be a newer one.
    conversation: view?.member ? threads.conversation(from, view.conversation, !!existing) : undefined,
  }
}
