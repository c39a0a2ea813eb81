// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'

/** What the company server knows. It takes no "gone", and nothing at all while it is down. */
const known: unknown[] = []
let isDown = true
vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
  if (isDown) return new Response('', { status: 502 })
  const copy: unknown = JSON.parse(body)
  if (copy === 'gone') return new Response('{"code":1001,"msg":"消息不存在"}')
  known.push(copy)
  return new Response('{"code":1000}')
})

it('tells the server of each message once, also after a restart, whatever it refuses', async () => {
  const before = await import('./serverCopies')
  for (const copy of ['a', 'gone', 'b']) await before.sendServerCopy(copy)
  expect(known).toEqual([])

  vi.resetModules()
  isDown = false
  const { sendServerCopy, sendPendingCopies } = await import('./serverCopies')
  await sendPendingCopies()
  await sendServerCopy('c')
  await sendPendingCopies()
  expect(known).toEqual(['a', 'b', 'c'])
})
