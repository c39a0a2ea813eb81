// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import MapView, { type Point } from './MapView.vue'

vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
  },
)

it('stays zoomed out when the user lets go of the map', async () => {
  const map = mount(MapView, {
    props: {
      modelValue: { latitude: 31.2354, longitude: 121.5016 },
      'onUpdate:modelValue': (modelValue: Point) => map.setProps({ modelValue }),
    },
  })
  const scale = () => map.find('.leaflet-control-scale-line').text()
  const before = scale()
  await map.find('.ground').trigger('wheel', { deltaY: 400, clientX: 100, clientY: 100 })
  await vi.waitUntil(() => map.emitted('move'))
  await map.vm.$nextTick()
  expect(scale()).not.toBe(before)
})
