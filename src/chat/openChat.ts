import { openPage } from '@/app/navigation/pageStack'
import { useChatStore } from '@/stores/chat'

/** Opens the chat page of a conversation: "C2C" and a chat account, or "GROUP" and a group's id. */
export function openChat(conversationID: string, page = '/subPackages/TUI-Chat/chat') {
  useChatStore().setChatId(conversationID)
  return openPage(page)
}
