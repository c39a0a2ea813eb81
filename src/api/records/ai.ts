/** An assistant that people chat with. */
export interface Agent {
  botId: string
  botName: string
  /** Empty until the user has talked to it. */
  conversationId: string
  description?: string
  coverUrl?: string
  agentsTypeId?: string
}

/** What an assistant made of a chat. */
export interface AiSummary {
  /** JSON text of `{ data }`, its parts with the newest first. */
  chatText: string
}
