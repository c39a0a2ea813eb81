// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, h, withDirectives } from 'vue'
import { vLongPress } from './longPress'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('ignores the click at the end of a long press, even on another element or before the action runs', async () => {
  const chosen = vi.fn()
  const row = mount(
    defineComponent(() => () => withDirectives(h('button'), [[vLongPress, () => {}, '2000']])),
    { attachTo: document.body },
  )
  const entry = document.body.appendChild(document.createElement('button'))
  entry.onclick = chosen
  for (const time of [600, 2000]) {
    await row.trigger('pointerdown')
    vi.advanceTimersByTime(time)
    await row.trigger('pointerup')
    entry.click()
    expect(chosen).not.toHaveBeenCalled()
  }
  entry.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  entry.click()
  expect(chosen).toHaveBeenCalledOnce()
})

it('runs the action once for a right click, however long the button is held', async () => {
  const action = vi.fn()
  const row = mount(defineComponent(() => () => withDirectives(h('button'), [[vLongPress, action]])))
  await row.trigger('pointerdown', { pointerType: 'mouse', button: 2 })
  vi.advanceTimersByTime(600)
  await row.trigger('pointerup')
  // Windows opens the menu when the button is released.
  await row.trigger('contextmenu')
  expect(action).toHaveBeenCalledOnce()
})
