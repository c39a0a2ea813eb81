// @vitest-environment jsdom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { reactive } from 'vue'
import type { FilterConfig } from './filterConfig'
import AppPopup from '@/components/AppPopup.vue'
import FilterPopup from './FilterPopup.vue'

vi.mock('@/app/navigation/pageStack', () => ({ onBack() {}, usePage() {}, topPage() {} }))

const config: FilterConfig[] = [
  { name: '公司规模', key: 'scale', view: 'Scale' },
  { name: '名称', key: 'name', view: 'Input', isCollapsible: true },
]

async function open(record: object, options: object = {}) {
  const popup = mount(FilterPopup, {
    props: { modelValue: record, config, ...options },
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

it('writes each choice into the filter record at once, one per field', async () => {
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
  ['确定', { validate: () => true }, ['refresh']],
  ['确定', { validate: () => false }, []],
  ['重置', {}, ['reset']],
  ['关闭', {}, ['reset']],
  ['关闭', { keeps: true }, []],
])('a tap on %s with %o emits the right events', async (button, options, expected) => {
  const events: string[] = []
  const note = (event: string) => () => void events.push(event)
  const { tap } = await open({}, { ...options, onRefresh: note('refresh'), onReset: note('reset') })
  await tap(button)
  expect(events).toEqual(expected)
})

it('shows one field at a time with tabs, and starts with the first one again', async () => {
  const record = reactive({ scale: '' })
  const { popup, tap } = await open(record, { tabs: true, keeps: true })
  await tap('10-20人')
  expect(record.scale).toBe(2)
  await tap('名称')
  expect(popup.findAll('[aria-pressed]')).toHaveLength(0)
  expect(popup.find('input').exists()).toBe(true)
  popup.getComponent(AppPopup).vm.$emit('closed')
  await flushPromises()
  expect(popup.findAll('[aria-pressed=true]').map(chip => chip.text())).toEqual(['10-20人'])
})
