// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, h, nextTick, ref } from 'vue'
import { pageKey } from './navigation/pageStack'
import { useNow } from './useNow'

beforeEach(() => {
  vi.useFakeTimers({ now: 10_300 })
  return () => vi.runAllTimers().useRealTimers()
})

const shown = ref(true)
const open = ref(true)
const Clock = defineComponent(() => {
  const now = useNow()
  return () => h('p', open.value ? Math.floor(now.value / 1000) : '')
})
const clocks = () => {
  const global = { provide: { [pageKey as symbol]: { shown } } }
  const wrapper = mount(() => Array.from({ length: 300 }, () => h(Clock)), { global })
  return { wrapper, texts: () => [...new Set(wrapper.findAll('p').map(each => each.text()))] }
}

it('updates 300 clocks with one timer, at the full second', async () => {
  const { wrapper, texts } = clocks()
  expect(texts()).toEqual(['10'])
  expect(vi.getTimerCount()).toBe(1)
  await vi.advanceTimersByTimeAsync(700)
  expect(texts()).toEqual(['11'])
  await vi.advanceTimersByTimeAsync(3000)
  expect(texts()).toEqual(['14'])
  wrapper.unmount()
  await vi.advanceTimersByTimeAsync(1000)
  expect(vi.getTimerCount()).toBe(0)
})

const visibility = (state: string) => {
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state as DocumentVisibilityState)
  document.dispatchEvent(new Event('visibilitychange'))
}
it.each([
  ['the page is covered', (seen: boolean) => (shown.value = seen)],
  ['the app is in the background', (seen: boolean) => visibility(seen ? 'visible' : 'hidden')],
  ['the time shows nowhere', (seen: boolean) => (open.value = seen)],
])('stops while %s, and is up to date afterwards', async (_, show) => {
  const { wrapper, texts } = clocks()
  show(false)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(vi.getTimerCount()).toBe(0)
  show(true)
  await nextTick()
  expect(texts()).toEqual(['70'])
  expect(vi.getTimerCount()).toBe(1)
  wrapper.unmount()
})
