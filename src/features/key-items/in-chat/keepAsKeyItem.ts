import { defaultLabel } from '@/api/keyItems'
import type { EmphasisForm } from '@/api/records/keyItems'
import { showOverlay } from '@/app/navigation/overlay'
import type { ChatMessage } from '@/chat/client/types'
import AddKeyItem from '@/components/keyItems/AddKeyItem.vue'
import { titleOf } from '@/features/chat/messages/titleOf'
import type { ChatContext } from '@/features/chat/chatContext'
import { updateTabCount } from '@/features/chat/tabs/chatTabs'

/** Opens the form that saves a message as a key item (an important note). */
export function keepAsKeyItem(message: ChatMessage, chat: ChatContext) {
  const item: EmphasisForm = {
    businessId: null,
    type: 1,
    content: titleOf(message),
    description: '',
    isTop: 0,
    label: defaultLabel,
    priority: 0,
    source: 4,
    sourceInfo: message.from,
    accessory: null,
    recievers: chat.isGroup ? chat.members.map(({ userID }) => userID) : [],
  }
  showOverlay(AddKeyItem, { item, saved: () => updateTabCount(chat, 'emphasis') })
}
