import type { Agent, AiSummary } from './records/ai'
import type { Id, Page } from './records/common'
import { get, path, post, request } from './request'

export const myBotList = (query: { status: 1 }) => get<Agent[]>('/cozeAgents/myBotsList', query)
export const getTypeList = (query: { typeId: Id; pageSize: number; pageNum: number; botName?: string }) =>
  get<Page<Agent>>('/cozeAgents/typeList', query)
export const getAiChartList = (companyCodes: string) =>
  get<Page<Agent>>(
    `/cozeAgents/list?pageSize=10&pageNum=1&companyName=&botName=&companyCodeStr=${encodeURIComponent(companyCodes)}`,
  )
/** Returns JSON text about the assistant. `data.onboarding_info` has the suggested first questions. */
export const getAiCommonQuestion = (agentId: Id) => get<string>(path('/cozeAgents/detail', agentId))
export const aiCanVision = ({ aiAgentsId }: { aiAgentsId: Id }) =>
  get<boolean>(path('/aiAgents/isVision', aiAgentsId))

/** Returns `messageList` as JSON text. Its `data` is a list of `AnswerEvent`, newest first. */
export const aiChatHistory = (
  { botId, conversationId }: { botId: Id; conversationId: Id },
  options?: { quiet: boolean },
) =>
  request<{ messageList: string }>({
    url: path('/cozeAgents/messageList', botId, conversationId),
    ...options,
  })
export const suspendAiChat = (chat: { conversationId: Id; chatId: Id }) => post('/cozeAgents/cancel', chat)
/** The user's last summaries of a chat, and requests that are still running. */
export const aiBuildResultHistory = (data: object, options?: { quiet: boolean }) =>
  request<Page<AiSummary>>({ url: '/cozeAgents/buildResultHistory', data, ...options })
