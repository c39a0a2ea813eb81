import type { Agent } from '@/api/records/ai'
import { openPage } from '@/app/navigation/pageStack'

/** Continues the conversation with an AI assistant, or starts a new one. */
export const openAssistant = ({ botId, botName, conversationId }: Agent) =>
  openPage('/subPackages/TUI-Chat/ai-chat-converastion/index', {
    aiAgentsId: botId,
    conversationId: conversationId || '',
    name: botName,
  })
