// @vitest-environment jsdom
import { flushPromises, shallowMount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { getPlacesNear } from '@/api/places'
import { showLocationDenied } from '@/components/dialogs/withPermission'
import { getPosition } from '@/platform/location'
import MapView from './MapView.vue'
import PlacePage from './PlacePage.vue'

let page: string
beforeEach(() => void (page = 'place'))
const answer = vi.fn()
vi.mock('@/app/navigation/pageStack', () => ({
  onShow() {},
  useAnswer: () => answer,
  usePage: () => 'place',
  topPage: () => page,
}))
vi.mock('@/api/places')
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

const PageFrame = { template: '<div><slot name="right" /><slot /></div>' }

it('sends the address of the new place, even if the user confirms before it has arrived', async () => {
  const place = { latitude: 31.24, longitude: 121.47, found: '南京东路 1 号' }
  const wrapper = shallowMount(PlacePage, { props: place, global: { stubs: { PageFrame } } })
  vi.mocked(getPlacesNear).mockResolvedValue({
    data: [{ ...place, name: '', address: '延安西路 2 号' }],
  } as never)
  wrapper.findComponent(MapView).vm.$emit('move', place)
  await wrapper.find('.confirm').trigger('click')
  await flushPromises()
  expect(answer).toHaveBeenCalledWith(expect.objectContaining({ address: '延安西路 2 号' }))

  // A place from the list has its address. That of the pin may take long.
  vi.mocked(getPlacesNear).mockReturnValue(new Promise(() => {}))
  answer.mockClear()
  wrapper.findComponent(MapView).vm.$emit('move', place)
  await wrapper.find('.places button').trigger('click')
  await wrapper.find('.confirm').trigger('click')
  expect(answer).toHaveBeenCalled()
})

it('sends no address that the user is still writing when the one of the place arrives', async () => {
  answer.mockClear()
  const VanField = { template: `<input @input="$emit('update:modelValue', $event.target.value)" />` }
  const wrapper = shallowMount(PlacePage, {
    props: { latitude: 31.24, longitude: 121.47 },
    global: { stubs: { PageFrame, VanField } },
  })
  vi.mocked(getPlacesNear).mockResolvedValue({ data: [] } as never)
  wrapper.findComponent(MapView).vm.$emit('move', {})
  await wrapper.find('.confirm').trigger('click')
  await wrapper.find('input').setValue('延')
  await flushPromises()
  expect(answer).not.toHaveBeenCalled()
  await wrapper.find('.confirm').trigger('click')
  expect(answer).toHaveBeenCalledWith(expect.objectContaining({ address: '延' }))
})
