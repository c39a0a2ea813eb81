// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import { CODE } from './client/types'

/** Who was told by which message, and what the chat says to the next ones. */
const told = new Map<string, string>()
let failures: number[] = []
const toasts: unknown[] = []
let me = 'CG-1'
vi.mock('@/stores/signedIn', () => ({ useSignedIn: () => ({ user: { userCode: me } }) }))
vi.mock('./currentClient', () => ({
  chatClient: async () => ({ createCustomMessage: (message: object) => message }),
}))
vi.mock('./sending', () => ({
  showSendFailure: (failure: unknown) => toasts.push(failure),
  async sendToChat({ to, ID }: { to: string; ID: string }) {
    const code = failures.shift()
    // The answer may get lost after the message has arrived.
    if (code !== CODE.BLOCKED) told.set(ID, to)
    if (code) throw { code, to }
  },
}))

const names = () => [...told.values()]

/** A phone on which this still waits for its receivers. */
async function start(...receivers: string[]) {
  const payload = { data: '{}', description: 'approval', extension: '' }
  if (receivers.length)
    localStorage.setItem('notices', JSON.stringify([{ id: 'notice', from: 'CG-1', receivers, payload }]))
  vi.resetModules()
  const { sendPendingNotices } = await import('./pendingNotices')
  await sendPendingNotices()
  return sendPendingNotices
}

beforeEach(() => {
  localStorage.clear()
  told.clear()
  toasts.length = 0
})

it('tells everyone once, also after a restart without a line, whoever refuses', async () => {
  failures = [0, CODE.NO_LINE]
  await start('a', 'b', 'c')
  expect(names()).toEqual(['a', 'b'])
  failures = [0, CODE.BLOCKED]
  await start()
  expect(toasts).toHaveLength(1)
  expect(names()).toEqual(['a', 'b'])
  expect(localStorage.getItem('notices')).toBe('[]')
})

it('does not speak for someone who has signed out', async () => {
  failures = [0, CODE.NO_LINE]
  const sendWaitingNotices = await start('a', 'b')
  told.clear()
  me = 'CG-2'
  await sendWaitingNotices()
  expect(names()).toEqual([])
})
