// @vitest-environment jsdom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { reactive } from 'vue'
import type { MoreSearchField } from './moreSearch'
import MoreSearch from './MoreSearch.vue'

vi.mock('@/app/pageStack', () => ({ onBack() {}, usePage() {} }))

const config: MoreSearchField[] = [
  { name: '公司规模', key: 'scale', view: 'Scale' },
  { name: '名称', key: 'name', view: 'Input', isToggle: true },
]

async function open(record: object, validate?: () => boolean) {
  const popup = mount(MoreSearch, {
    props: { modelValue: record, config, validate },
    attachTo: document.body,
  })
  popup.vm.showView()
  await flushPromises()
  const tap = async (name: string) => {
    const buttons = popup.findAll('button')
    await buttons.find(one => one.text() === name || one.attributes('aria-label') === name)!.trigger('click')
  }
  const chosen = () => popup.findAll('[aria-pressed=true]').map(chip => chip.text())
  return { popup, tap, chosen }
}

it('writes each choice into the filter record at once, one for a field', async () => {
  const record = reactive({ scale: '2', pageNum: 1 })
  const { tap, chosen, popup } = await open(record)
  expect(chosen()).toEqual(['10-20人'])
  await tap('20-50人')
  expect(record).toEqual({ scale: 3, pageNum: 1 })
  expect(chosen()).toEqual(['20-50人'])
  await tap('20-50人')
  expect(record.scale).toBe('')
  expect(popup.find('input').exists()).toBe(false)
  await tap('名称')
  expect(popup.find('input').exists()).toBe(true)
})

it.each([
  ['确定', true, ['refresh']],
  ['确定', false, []],
  ['重置', false, ['reset']],
  ['关闭', true, ['reset']],
])('answers a tap on %s, the record being valid: %s', async (button, valid, events) => {
  const { popup, tap } = await open({}, () => valid)
  await tap(button)
  expect(['refresh', 'reset'].flatMap(name => (popup.emitted(name) ?? []).map(() => name))).toEqual(events)
})
