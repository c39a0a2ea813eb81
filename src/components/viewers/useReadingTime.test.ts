// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { useSignedIn } from '@/stores/signedIn'
import { useReadingTime } from './useReadingTime'

vi.useFakeTimers()
afterEach(() => useSignedIn().setToken('mine'))

/** Opens an article for 5 s, loads it again, and leaves after another 3 s. */
async function readIt(answers: unknown[], beforeLeaving: (read: () => unknown) => unknown = () => {}) {
  useSignedIn().setToken('mine')
  const told: unknown[] = []
  const scope = effectScope()
  const load = (...seconds: unknown[]) => {
    told.push(seconds)
    return Promise.resolve(answers.shift())
  }
  const read = scope.run(() => useReadingTime(load))!
  await read()
  vi.advanceTimersByTime(5000)
  await read()
  vi.advanceTimersByTime(3000)
  beforeLeaving(read)
  scope.stop()
  return told
}

it.each([
  ['with each question, and when the reader leaves', [{}, {}], undefined, [[0], [5], [3, { quiet: true }]]],
  ['not of what could not be opened', [{}, undefined], (read: () => unknown) => read(), [[0], [5], [0]]],
  ['not in the name of the next user', [{}, {}], () => useSignedIn().setToken('theirs'), [[0], [5]]],
])('reports the reading time %s', async (_, answers, beforeLeaving, expected) => {
  expect(await readIt(answers, beforeLeaving)).toEqual(expected)
})
