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

export const pinnedMessage = ({ content }: TopMsgRecord) => jsonField<ChatMessage>(content, 'parse')

/** The group's pinned messages, except for those that the user has confirmed. Reloaded after each change. */
export function usePins(groupID = '') {
  const pins = shallowRef<TopMsgRecord[]>([])
  let lastRequestId = 0
  async function load() {
    if (!groupID) return
    const requestId = ++lastRequestId
    const answer = await getTopMsgList({ topType: 1, imId: groupID })
    if (answer && requestId === lastRequestId) pins.value = answer.data ?? []
  }
  onScopeDispose(() => lastRequestId++)

  onAppEvent('pinsChanged', load)
  const isHere = ({ conversationType, to }: ChatMessage) => conversationType === TYPES.GROUP && to === groupID
  onChat(EVENT.MESSAGE_RECEIVED, ({ data }) => {
    const isNotice = (message: ChatMessage) =>
      message.type === TYPES.CUSTOM && message.payload.description === pinNotice
    if (data.some(message => isHere(message) && isNotice(message))) void load()
  })
  // Recalling a message also unpins it.
  onChat(EVENT.MESSAGE_RECALLED, ({ data }) => {
    const isPinned = ({ ID }: ChatMessage) => pins.value.some(pin => pinnedMessage(pin)?.ID === ID)
    if (data.some(isPinned)) void load()
  })
  return { pins, load }
}

export const sendPinNotice = ({ to, type }: ChatContext, action: '置顶了消息' | '取消置顶消息') =>
  sendNotice(to, type, {
    description: pinNotice,
    extension: '',
    isRevoked: true,
    data: JSON.stringify({ msgText: `${useSignedIn().user?.nickName}${action}`, type: 'msgStick' }),
  })

export async function pinMessage(message: ChatMessage, chat: ChatContext) {
  if (chat.pins.some(pin => pinnedMessage(pin)?.ID === message.ID)) return toast('该消息已经置顶')
  const userCodes = chat.members.map(({ userID }) => userID)
  const content = JSON.stringify(message)
  if (!(await addTopMsg({ topType: 1, content, imId: chat.to, userCodes }))) return
  sendPinNotice(chat, '置顶了消息')
  emitAppEvent('pinsChanged')
}
