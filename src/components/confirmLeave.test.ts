import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { ask } from './dialogs/ask'
import { useConfirmLeave } from './confirmLeave'

vi.mock('./dialogs/ask', () => ({ ask: vi.fn(async () => false) }))
vi.mock('@/app/navigation/pageStack', () => ({ onBack() {}, usePage() {} }))

it('asks about changes that were made after a first attempt to leave without changes', async () => {
  let isChanged = false
  const confirmLeave = effectScope().run(() => useConfirmLeave(() => isChanged))!
  expect(await confirmLeave()).toBe(true)
  isChanged = true
  expect(await confirmLeave()).toBe(false)
  expect(ask).toHaveBeenCalledOnce()
})

it('asks again about changes that were made after the user agreed to leave, but stayed', async () => {
  vi.mocked(ask).mockReset().mockResolvedValue(true)
  let text = 'a'
  const confirmLeave = effectScope().run(() => useConfirmLeave(() => ({ text })))!
  for (text of ['a', 'a', 'ab']) expect(await confirmLeave()).toBe(true)
  expect(ask).toHaveBeenCalledTimes(2)
})
