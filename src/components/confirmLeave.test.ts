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
