// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'

/** Chat events that the company server has accepted. It refuses "gone", and requests fail while it is down. */
const accepted: unknown[] = []
let isDown = true
vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
  if (isDown) return new Response('', { status: 502 })
  const copy: unknown = JSON.parse(body)
  if (copy === 'gone') return new Response('{"code":1001,"msg":"消息不存在"}')
  accepted.push(copy)
  return new Response('{"code":1000}')
})

it('reports each chat event to the server once, also after a restart or a refusal', async () => {
  const before = await import('./serverCopies')
  for (const copy of ['a', 'gone', 'b']) await before.sendServerCopy(copy)
  expect(accepted).toEqual([])

  vi.resetModules()
  isDown = false
  const { sendServerCopy, sendPendingCopies } = await import('./serverCopies')
  await sendPendingCopies()
  await sendServerCopy('c')
  await sendPendingCopies()
  expect(accepted).toEqual(['a', 'b', 'c'])
})
