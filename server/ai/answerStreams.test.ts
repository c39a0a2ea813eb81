import { Hono } from 'hono'
import { expect, it, onTestFinished, vi } from 'vitest'
import { wait } from '../../src/app/timing'
import { settings } from '../settings'
import { AnswerStreams } from './answerStreams'
import { askModel } from './model'

it('waits for a model that thinks, and sends data meanwhile, since phones give up after a minute without any', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async (_: string, { signal }: { signal: AbortSignal }) => {
    await wait(90_000)
    signal.throwIfAborted()
    return new Response('data: {"choices":[{"delta":{"content":"好"}}]}\n\n')
  })
  onTestFinished(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  const think = (signal: AbortSignal) =>
    askModel({ ...settings, modelServiceUrl: 'http://localhost' }, [], signal)
  const answers = new AnswerStreams()
  const app = new Hono().get('/', c => answers.stream(c, 'me', { conversation_id: '' }, think, () => []))
  const { body } = await app.request('/')
  const onData = vi.fn()
  const received = body!.pipeThrough(new TextDecoderStream()).pipeTo(new WritableStream({ write: onData }))
  await vi.advanceTimersByTimeAsync(59_000)
  expect(onData).toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(32_000)
  await received
  expect(onData.mock.lastCall?.[0]).toContain('好')
})
