import { onScopeDispose, shallowRef } from 'vue'
import { addTopMsg, getTopMsgList } from '@/api/chat'
import type { TopMsgRecord } from '@/api/records/chat'
import { emitAppEvent, onAppEvent } from '@/app/events'
import { toast } from '@/app/toasts'
import { jsonField } from '@/app/formatting/values'
import { EVENT, TYPES, type ChatMessage } from '@/chat/client/types'
import { onChat } from '@/chat/currentClient'
import { sendNotice } from '@/chat/sending'
import { useSignedIn } from '@/stores/signedIn'
import type { ChatContext } from '../chatContext'

export const pinNotice = 'customMsgZ'

/** The message that was pinned. */
export const pinnedMessage = ({ content }: TopMsgRecord) => jsonField<ChatMessage>(content, 'parse')

/**
 * What is pinned in a group and not yet confirmed by the user; nothing without a group. `load` renews it, as
 * does every change there.
 */
export function usePins(groupID = '') {
  const pins = shallowRef<TopMsgRecord[]>([])
  let asked = 0
  async function load() {
    if (!groupID) return
    const mine = ++asked
    const answer = await getTopMsgList({ topType: 1, imId: groupID })
    if (answer && mine === asked) pins.value = answer.data ?? []
  }
  onScopeDispose(() => asked++)

  onAppEvent('pinsChanged', load)
  const isHere = ({ conversationType, to }: ChatMessage) => conversationType === TYPES.GROUP && to === groupID
  onChat(EVENT.MESSAGE_RECEIVED, ({ data }) => {
    const isNotice = (message: ChatMessage) =>
      message.type === TYPES.CUSTOM && message.payload.description === pinNotice
    if (data.some(message => isHere(message) && isNotice(message))) void load()
  })
  // With its message a pin is gone.
  onChat(EVENT.MESSAGE_RECALLED, ({ data }) => {
    const isPinned = ({ ID }: ChatMessage) => pins.value.some(pin => pinnedMessage(pin)?.ID === ID)
    if (data.some(isPinned)) void load()
  })
  return { pins, load }
}

/** Tells the group that its pins have changed: "林小满" and what they did. */
export const sendPinNotice = ({ to, type }: ChatContext, what: '置顶了消息' | '取消置顶消息') =>
  sendNotice(to, type, {
    description: pinNotice,
    extension: '',
    isRevoked: true,
    data: JSON.stringify({ msgText: `${useSignedIn().user?.nickName}${what}`, type: 'msgStick' }),
  })

/** Pins a message for everyone in the group. */
export async function pinMessage(message: ChatMessage, chat: ChatContext) {
  if (chat.pins.some(pin => pinnedMessage(pin)?.ID === message.ID)) return toast('该消息已经置顶')
  const userCodes = chat.members.map(({ userID }) => userID)
  const content = JSON.stringify(message)
  if (!(await addTopMsg({ topType: 1, content, imId: chat.to, userCodes }))) return
  sendPinNotice(chat, '置顶了消息')
  emitAppEvent('pinsChanged')
}
