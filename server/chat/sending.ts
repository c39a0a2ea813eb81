import { CODE, TYPES } from '../../src/chat/client/types'
import type { Chat } from './chat'
import type { Phone } from './phones'
import { ChatRefusal, notAllowed } from './refusals'
import { groupThread, type Draft } from './threads'

/** Refuses a receiver who has left, or has blocked the sender. */
export function checkReachable({ profiles, friends }: Chat, from: string, to: string) {
  if (!profiles.isHere(to)) throw new ChatRefusal(CODE.UNKNOWN_RECEIVER, '该人员未启用聊天功能')
  if (friends.isBlocked(to, from)) throw new ChatRefusal(CODE.BLOCKED, '消息已发出，但被对方拒收了')
}

/** Sends what a phone's user has written, if they may. The same message sent again stays one message. */
export function send(chat: Chat, draft: Draft, phone: Phone) {
  const { threads } = chat
  const { ID, from, to, conversationType } = draft
  const known = threads.byId(ID)
  if (known && known.sender !== from) throw notAllowed('消息编号已被使用')
  if (!known) {
    if (conversationType === TYPES.GROUP) threads.requireMember(from, groupThread(to))
    else checkReachable(chat, from, to)
  }
  const row = known ?? threads.append(draft, { except: phone })
  const view = threads.view(from, row.thread)
  return {
    message: threads.wire(row, from),
    // A message that came a second time may not be the newest of its conversation any more.
    conversation: view?.member ? threads.conversation(from, view.conversation, !!known) : undefined,
  }
}
