// @vitest-environment jsdom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import TreeSelect from './TreeSelect.vue'

vi.mock('@/app/pageStack', () => ({ onBack() {}, usePage() {} }))
// Without a screen, every line is drawn.
vi.mock('virtua/vue', async () => {
  const { defineComponent, h } = await import('vue')
  const VList = defineComponent({
    props: { data: { type: Array, required: true } },
    setup(props, { slots, expose }) {
      expose({ scrollToIndex() {} })
      return () =>
        h(
          'div',
          props.data.map(item => slots.default?.({ item })),
        )
    },
  })
  return { VList }
})

const treeList = [
  {
    id: 'sales',
    name: '市场部',
    type: 2,
    childList: [
      { id: 'ann', name: '安', type: 3 },
      { id: 'ben', name: '本', type: 3 },
    ],
  },
]

function open(props: object) {
  const field = mount(TreeSelect, { props: { treeList, ...props }, attachTo: document.body })
  const button = (name: string) =>
    [...document.querySelectorAll('button')].find(one => one.textContent?.trim() === name)
  const tap = async (name: string) => {
    button(name)!.click()
    await flushPromises()
  }
  const values = () => field.emitted('update:modelValue')?.at(-1)?.[0]
  return { field, tap, values, text: () => field.get('.text').text() }
}

it('gives the people of ticked departments', async () => {
  const { field, tap, values, text } = open({ modelValue: ['ann'], showCheckbox: true })
  expect(text()).toBe('安')
  await tap('安')
  await tap('市场部')
  expect(values()).toBeUndefined()
  await tap('确定')
  expect(values()).toEqual(['ann', 'ben'])
  await field.get('[aria-label=清空]').trigger('click')
  expect(values()).toEqual([])
  field.unmount()
})

it('takes the first item that its owner accepts', async () => {
  const changeCallback = vi.fn(({ originItem }) => originItem.type === 3)
  const { field, tap, values } = open({ modelValue: '', changeCallback })
  await tap('请选择')
  await tap('市场部')
  expect(values()).toBeUndefined()
  document.querySelector<HTMLElement>('[aria-label=展开市场部]')!.click()
  await flushPromises()
  await tap('本')
  expect(values()).toBe('ben')
  expect(field.emitted('change')?.[0]).toMatchObject([{ key: 'ben', originItem: { name: '本' } }])
  field.unmount()
})

it('stays shut when it is disabled', async () => {
  const { field, tap } = open({ modelValue: 'ann', disabled: true })
  await tap('安')
  expect(field.find('[aria-label=清空]').exists()).toBe(false)
  expect(document.querySelector('.van-popup')).toBeNull()
  field.unmount()
})
