import type { Agent } from '@/api/records/ai'
import { openPage } from '@/app/navigation/pageStack'

/** Opens the talk with a helper: the one that goes on, or a new one. */
export const openHelper = ({ botId, botName, conversationId }: Agent) =>
  openPage('/subPackages/TUI-Chat/ai-chat-converastion/index', {
    aiAgentsId: botId,
    conversationId: conversationId || '',
    name: botName,
  })
