import { ownLabel } from '@/api/keyItems'
import type { EmphasisForm } from '@/api/records/keyItems'
import { showOver } from '@/app/overlay'
import { fileJson } from '@/app/values'
import { TYPES, type ChatMessage } from '@/chat/client/types'
import type { OpenChat } from '../openChat'
import { countTab } from '../topTabs'
import AddKeyItem from '@/components/keyItems/AddKeyItem.vue'

/** What a key item says that is made of a notice, by the notice's kind. */
const noticeTexts: Record<string, (record: Record<string, string | undefined>) => string | undefined> = {
  reply: ({ replyContent }) => replyContent,
  yunPan: ({ fileName }) => fileName,
  agencyJob_remind: ({ hint }) => hint,
  target_remind: ({ hint }) => hint,
  approval: ({ sponsorName, workflowTemplateName }) => `${sponsorName}发起的${workflowTemplateName}`,
  plan: ({ tabName, title }) => `${tabName}-${title}`,
}

export function importText(message: ChatMessage) {
  if (message.type === TYPES.TEXT) return message.payload.text
  if (message.type !== TYPES.CUSTOM) return ''
  const { description, data } = message.payload
  const read = Object.hasOwn(noticeTexts, description) && noticeTexts[description]
  return (read && read(fileJson(data, 'parse') ?? {})) || ''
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
