import { expect, it, vi } from 'vitest'
import { openAssistant, rememberConversation } from './openAssistant'

const openPage = vi.hoisted(() => vi.fn())
vi.mock('@/app/navigation/pageStack', () => ({ openPage }))

it('continues a conversation that the list of assistants does not know yet', () => {
  const assistant = { botId: '1', botName: '产品助手', conversationId: 'former' }
  void openAssistant(assistant)
  rememberConversation('1', 'new')
  void openAssistant(assistant)
  const opened = openPage.mock.calls.map(([, props]) => (props as { conversationId: string }).conversationId)
  expect(opened).toEqual(['former', 'new'])
})
