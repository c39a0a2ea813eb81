// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import { CODE } from './client/types'

/** Receivers by message id. `failures` are the error codes for the next messages. */
const receivedBy = new Map<string, string>()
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
    // The response may get lost after the message has arrived.
    if (code !== CODE.BLOCKED) receivedBy.set(ID, to)
    if (code) throw { code, to }
  },
}))

const names = () => [...receivedBy.values()]

/** Starts the app with a pending notice for these receivers. */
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
  receivedBy.clear()
  toasts.length = 0
})

it('notifies everyone once, also after an offline restart and a refusal', async () => {
  failures = [0, CODE.NO_LINE]
  await start('a', 'b', 'c')
  expect(names()).toEqual(['a', 'b'])
  failures = [0, CODE.BLOCKED]
  await start()
  expect(toasts).toHaveLength(1)
  expect(names()).toEqual(['a', 'b'])
  expect(localStorage.getItem('notices')).toBe('[]')
})

it('sends nothing after another user has signed in', async () => {
  failures = [0, CODE.NO_LINE]
  const sendPendingNotices = await start('a', 'b')
  receivedBy.clear()
  me = 'CG-2'
  await sendPendingNotices()
  expect(names()).toEqual([])
})
