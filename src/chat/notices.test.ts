// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import { CODE } from './client/types'

/** Who was told by which message, and what the chat says to the next ones. */
const told = new Map<string, string>()
let failures: number[] = []
const toasts: unknown[] = []
let me = 'CG-1'
vi.mock('@/stores/root', () => ({ useRootStore: () => ({ user: { userCode: me } }) }))
vi.mock('./current', () => ({
  chatClient: async () => ({ createCustomMessage: (message: object) => message }),
}))
vi.mock('./sending', () => ({
  tellRefusal: (failure: unknown) => toasts.push(failure),
  async imSendMessage({ to, ID }: { to: string; ID: string }) {
    const code = failures.shift()
    // The answer may get lost after the message has arrived.
    if (code !== CODE.BLOCKED) told.set(ID, to)
    if (code) throw { code, to }
  },
}))

const payload = { data: '{}', description: 'approval', extension: '' }
const names = () => [...told.values()]

beforeEach(() => {
  vi.resetModules()
  localStorage.clear()
  told.clear()
  toasts.length = 0
})

it('tells everyone once, also after a restart without a line, whoever refuses', async () => {
  failures = [0, CODE.NO_LINE]
  const before = await import('./notices')
  before.sendNotice(['a', 'b', 'c'], payload)
  await vi.waitFor(() => expect(names()).toEqual(['a', 'b']))

  vi.resetModules()
  failures = [0, CODE.BLOCKED]
  const { sendNotice, sendWaitingNotices } = await import('./notices')
  await sendWaitingNotices()
  expect(toasts).toHaveLength(1)
  sendNotice(['d'], payload)
  await vi.waitFor(() => expect(names()).toEqual(['a', 'b', 'd']))
  expect(localStorage.getItem('notices')).toBe('[]')
})

it('does not speak for someone who has signed out', async () => {
  failures = [CODE.NO_LINE]
  const { sendNotice, sendWaitingNotices } = await import('./notices')
  sendNotice(['a', 'b'], payload)
  await vi.waitFor(() => expect(names()).toEqual(['a']))
  me = 'CG-2'
  await sendWaitingNotices()
  expect(names()).toEqual(['a'])
})
