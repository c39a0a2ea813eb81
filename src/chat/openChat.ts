import { openPage } from '@/app/navigation/pageStack'
import { useChatStore } from '@/stores/chat'

/** Opens a conversation. Its id is "C2C" and a user code, or "GROUP" and a group id. */
export function openChat(conversationID: string, page = '/subPackages/TUI-Chat/chat') {
  useChatStore().setChatId(conversationID)
  return openPage(page)
}
