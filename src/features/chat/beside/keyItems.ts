import { ownLabel } from '@/api/keyItems'
import type { EmphasisForm } from '@/api/records/keyItems'
import { showOver } from '@/app/overlay'
import { TYPES, type ChatMessage } from '@/chat/client/types'
import { aboutNotice } from '@/chat/noticeKinds'
import type { OpenChat } from '../openChat'
import { countTab } from '../topTabs'
import AddKeyItem from '@/components/keyItems/AddKeyItem.vue'

/** What is made of a message begins with its text, or with what a notice is about. */
export function importText(message: ChatMessage) {
  if (message.type === TYPES.TEXT) return message.payload.text
  return message.type === TYPES.CUSTOM ? (aboutNotice(message.payload)[0] ?? '') : ''
}

/** Lets the user keep a message as something important. */
export function createImport(message: ChatMessage, chat: OpenChat) {
  const item: EmphasisForm = {
    businessId: null,
    type: 1,
    content: importText(message),
    description: '',
    isTop: 0,
    label: ownLabel,
    priority: 0,
    source: 4,
    sourceInfo: message.from,
    accessory: null,
    recievers: chat.isGroup ? chat.members.map(({ userID }) => userID) : [],
  }
  showOver(AddKeyItem, { item, saved: () => countTab(chat, 'emphasis') })
}
