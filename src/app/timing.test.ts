import { afterEach, expect, it, vi } from 'vitest'
import { debounce, throttle } from './timing'

afterEach(() => vi.useRealTimers())

it('ends with the arguments of the last call', () => {
  vi.useFakeTimers()
  const calls: string[] = []
  const throttled = throttle((text: string) => calls.push(`throttled ${text}`), 100)
  const debounced = debounce((text: string) => calls.push(`debounced ${text}`), 100)
  for (const text of ['a', 'ab', 'abc']) {
    throttled(text)
    debounced(text)
    vi.advanceTimersByTime(20)
  }
  expect(calls).toEqual(['throttled a'])
  vi.advanceTimersByTime(500)
  expect(calls).toEqual(['throttled a', 'throttled abc', 'debounced abc'])
})
