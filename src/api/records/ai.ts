export interface Agent {
  botId: string
  botName: string
}

/** What an agent made of a chat. */
export interface AiSummary {
  id: string
}
