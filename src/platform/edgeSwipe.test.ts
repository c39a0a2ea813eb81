// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { onEdgeSwipe } from './edgeSwipe'

const goBack = vi.fn()
onEdgeSwipe(goBack)

const touch = (type: string, [clientX, clientY]: readonly number[]) => {
  const finger = [{ clientX, clientY }]
  window.dispatchEvent(Object.assign(new Event(type), { touches: finger, changedTouches: finger }))
}

it.each([
  ['from the edge into the page', [5, 300], [200, 320], 1],
  ['within the page', [60, 300], [300, 300], 0],
  ['a tap at the edge', [5, 300], [8, 300], 0],
  ['down along the edge', [5, 300], [90, 500], 0],
] as const)('only reports swipes from the left edge: %s', (_, from, to, times) => {
  goBack.mockClear()
  touch('touchstart', from)
  touch('touchend', to)
  expect(goBack).toHaveBeenCalledTimes(times)
})
