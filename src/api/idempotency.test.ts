// @vitest-environment jsdom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { sessionToken } from './currentSession'
import { submitForm } from './idempotency'
import { get, post, put, request, requestEvents } from './request'

const keys: string[] = []
let answer: () => Promise<Response>
const success = async () => Response.json({ code: 1000 })
const connectionLost = () => Promise.reject(new Error('no line'))
beforeEach(() => {
  keys.length = 0
  sessionToken.value = ''
  answer = success
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.stubGlobal('fetch', (_: string, { headers }: { headers: Record<string, string> }) => {
    keys.push(headers['Idempotency-Key'])
    return answer()
  })
})
/** Replaces each key by the index of its first use, so that equal keys have equal numbers. */
const sent = () => keys.map(key => keys.indexOf(key))

const save = (title = '巡检') => post('/workOrder/insertByAddBo', { title })

it('sends the same idempotency key until there is a response', async () => {
  answer = connectionLost
  await save()
  answer = async () => new Response('<html>Bad gateway</html>', { status: 502 })
  await save()
  answer = success
  await Promise.all([save(), save(), save('保养')])
  await save()
  expect(sent()).toEqual([0, 0, 0, 0, 4, 5])
})

it('keeps the keys of unanswered requests over a reload', async () => {
  answer = () => new Promise(() => {})
  void save()
  answer = success
  vi.resetModules()
  const reloaded = await import('./request')
  for (let time = 0; time < 2; time++) await reloaded.post('/workOrder/insertByAddBo', { title: '巡检' })
  expect(sent()).toEqual([0, 0, 2])
})

it('adds a key to a GET that writes', async () => {
  const copy = () => request({ url: '/system/list/copyFile', data: { pkid: '7' }, writes: true })
  answer = connectionLost
  await copy()
  answer = success
  await Promise.all([copy(), get('/system/list/list')])
  expect(keys).toEqual([keys[0], keys[0], undefined])
  expect(keys[0]).toBeTruthy()
})

it('sends a new key if another request came in between', async () => {
  const mark = (action: string) => put(`/workOrder/${action}/7`)
  answer = connectionLost
  await mark('markEmphasis')
  answer = success
  await mark('deEmphasis')
  await mark('markEmphasis')
  expect(sent()).toEqual([0, 1, 2])
})

describe('a change by a signed-in user', () => {
  const onFailed = vi.fn()
  requestEvents.on('failed', onFailed)
  const onlyOnce = (first: typeof answer) => () => {
    answer = success
    return first()
  }
  const proxyPage = async () => new Response('<html>Bad gateway</html>', { status: 502 })
  const timeout = () => Promise.reject(new DOMException('', 'TimeoutError'))
  const star = (action = 'markEmphasis') => put(`/workOrder/${action}/7`)
  const quietly = () => request({ url: '/calls', method: 'POST', quiet: true })

  beforeEach(() => {
    vi.useFakeTimers()
    onFailed.mockClear()
    sessionToken.value = 'lin'
    return () => vi.useRealTimers()
  })

  it.each([
    ['goes out again when its answer gets lost', save, onlyOnce(connectionLost), [0, 0], 0],
    ['goes out again when a proxy answers', save, onlyOnce(proxyPage), [0, 0], 0],
    ['fails after the third time', save, connectionLost, [0, 0, 0], 1],
    ['fails at once after a minute without an answer', save, timeout, [0], 1],
    ['is left to those who ask quietly', quietly, connectionLost, [0], 0],
    [
      'is not repeated once a later one has gone out',
      () => (void star(), star('deEmphasis')),
      onlyOnce(connectionLost),
      [0, 1],
      1,
    ],
  ])('%s', async (_, change, line, expected, errors) => {
    answer = line
    void change()
    await vi.runAllTimersAsync()
    expect(sent()).toEqual(expected)
    expect(onFailed).toHaveBeenCalledTimes(errors)
  })

  it('is not retried in another session', async () => {
    answer = connectionLost
    const settled = vi.fn()
    void save().then(settled)
    await vi.advanceTimersByTimeAsync(500)
    sessionToken.value = 'chen'
    await vi.runAllTimersAsync()
    expect(sent()).toEqual([0])
    expect(settled).not.toHaveBeenCalled()
  })
})

it('keeps the key of a form until all of it is saved, also when its content changes', async () => {
  answer = connectionLost
  await submitForm('form', () => save('清洗'))
  await submitForm('form', () => save('清洗机床'))
  // The form was closed, opened again and filled in with the same text.
  await submitForm('another form', () => save('清洗机床'))
  answer = success
  await submitForm('another form', () => save('清洗所有机床'))
  const parts = keys.map(key => key.split(';'))
  expect(parts.map(([key]) => key)).toEqual(Array(4).fill('form-1'))
  expect(new Set(parts.map(([, text]) => text)).size).toBe(3)

  keys.length = 0
  await submitForm('a', async () => {
    await Promise.all([
      submitForm('b', () => save('润滑')),
      request({ url: '/calls', method: 'POST', quiet: true }),
    ])
    await save('维修')
  })
  await save('检查')
  expect(keys.map(key => key.split('-')[0])).toEqual([
    'b',
    expect.stringMatching(/^\w{32}$/),
    'a',
    expect.any(String),
  ])
  expect(keys[3]).not.toContain(';')
})

it('sends a new key for an earlier version of a saved form', async () => {
  answer = connectionLost
  for (const title of ['除尘', '除锈']) await submitForm('c', () => save(title))
  answer = success
  await submitForm('c', () => save('除尘'))
  await submitForm('d', () => save('除锈'))
  expect(keys.map(key => key.split(';')[0])).toEqual(['c-1', 'c-1', 'c-1', 'd-1'])
})

it('keeps forms apart that are saved at the same time', async () => {
  const answers: (() => void)[] = []
  answer = async () => {
    await new Promise<void>(resolve => answers.push(resolve))
    return success()
  }
  // Both forms send the same check, which counts as one request.
  const both = ['a', 'b'].map(id => submitForm(id, async () => (await post('/check'), save(id))))
  for (const index of [0, 1, 2, 3]) {
    await vi.waitFor(() => answers[index]())
    await new Promise(resolve => setTimeout(resolve))
  }
  await Promise.all(both)
  expect(keys.map(key => key.split(';')[0])).toEqual(['a-1', 'a-1', 'a-1', 'b-1'])
})

it('numbers the submits of a form, also when the phone sets its clock back', async () => {
  answer = connectionLost
  await submitForm('clock', () => save('检查'))
  vi.useFakeTimers({ now: Date.now() - 3600_000 })
  await submitForm('clock', () => save('检查机床'))
  vi.useRealTimers()
  const [first, second] = keys.map(key => Number(key.split(';')[2]))
  expect(second).toBeGreaterThan(first)
})
