// @vitest-environment jsdom
import { flushPromises, shallowMount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { showLocationDenied } from '@/components/dialogs/withPermission'
import { getPosition } from '@/platform/location'
import PlacePage from './PlacePage.vue'

let page = 'place'
vi.mock('@/app/navigation/pageStack', () => ({
  onShow() {},
  useAnswer() {},
  usePage: () => 'place',
  topPage: () => page,
}))
vi.mock('@/api/places', () => ({ getPlacesNear() {} }))
vi.mock('@/components/dialogs/withPermission')
vi.mock('@/platform/location')
vi.mock('./MapView.vue', () => ({ default: {} }))

it.each([
  ['place', 1],
  ['customer', 0],
])('says only on its own page that it may not locate the phone: %s', async (shown, told) => {
  vi.mocked(showLocationDenied).mockClear()
  vi.mocked(getPosition).mockRejectedValue({ code: 3 })
  shallowMount(PlacePage)
  page = shown
  await flushPromises()
  expect(showLocationDenied).toHaveBeenCalledTimes(told)
})
