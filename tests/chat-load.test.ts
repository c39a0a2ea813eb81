import { expect, it } from 'vitest'
import { CompanyChat } from '@/chat/client/companyChat'
import { chatLoad } from './chat-load'

it('delivers every message once over bad connections, also when the server is killed', async () => {
  const result = await chatLoad(CompanyChat, { clients: 12, messages: 400, seconds: 3 })
  expect(result).toMatchObject({ lost: 0, doubled: 0, unexpected: 0, disordered: 0 })
  expect(result.sent).toBeGreaterThan(300)
})
