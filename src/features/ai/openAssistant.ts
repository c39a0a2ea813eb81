import type { Agent } from '@/api/records/ai'
import { openPage } from '@/app/navigation/pageStack'

/** The record in the list from which the user has opened the assistant. */
let openedAssistant: Agent | undefined
/** Until the list has loaded again, its record lacks a new conversation, and the next tap would start another one. */
export function rememberConversation(botId: string, conversationId: string) {
  if (openedAssistant?.botId === botId) openedAssistant.conversationId = conversationId
}

/** Continues the conversation with an AI assistant, or starts a new one. */
export function openAssistant(assistant: Agent) {
  openedAssistant = assistant
  const { botId, botName, conversationId } = assistant
  return openPage('/subPackages/TUI-Chat/ai-chat-converastion/index', {
    aiAgentsId: botId,
    conversationId: conversationId || '',
    name: botName,
  })
}
