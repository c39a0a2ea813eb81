import { ownLabel } from '@/api/keyItems'
import type { EmphasisForm } from '@/api/records/keyItems'
import { showOverlay } from '@/app/overlay'
import type { ChatMessage } from '@/chat/client/types'
import AddKeyItem from '@/components/keyItems/AddKeyItem.vue'
import { titleOf } from '@/features/chat/messages/titleOf'
import type { OpenChat } from '@/features/chat/openChat'
import { countTab } from '@/features/chat/topTabs'

/** Opens the form that turns a message into a key item. */
export function keepAsKeyItem(message: ChatMessage, chat: OpenChat) {
  const item: EmphasisForm = {
    businessId: null,
    type: 1,
    content: titleOf(message),
    description: '',
    isTop: 0,
    label: ownLabel,
    priority: 0,
    source: 4,
    sourceInfo: message.from,
    accessory: null,
    recievers: chat.isGroup ? chat.members.map(({ userID }) => userID) : [],
  }
  showOverlay(AddKeyItem, { item, saved: () => countTab(chat, 'emphasis') })
}
