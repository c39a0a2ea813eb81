// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, h, withDirectives } from 'vue'
import { vLongPress } from './longPress'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('chooses nothing of what opens under the finger', async () => {
  const chosen = vi.fn()
  const row = mount(
    defineComponent(() => () => withDirectives(h('button'), [[vLongPress, () => {}, '2000']])),
    { attachTo: document.body },
  )
  const entry = document.body.appendChild(document.createElement('button'))
  entry.onclick = chosen
  await row.trigger('pointerdown')
  vi.advanceTimersByTime(2000)
  entry.click()
  expect(chosen).not.toHaveBeenCalled()
  entry.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  entry.click()
  expect(chosen).toHaveBeenCalledOnce()
})
