// @vitest-environment jsdom
import { flushPromises, mount } from '@vue/test-utils'
import { ref } from 'vue'
import { expect, it, vi } from 'vitest'
import type { OrganizationNode } from '@/api/records/people'
import { toast } from '@/app/toasts'
import { useOrganizationStore } from '@/stores/organization'
import PeopleField from './PeopleField.vue'

vi.mock('@/api/people')
vi.mock('@/app/toasts')
vi.mock('@/app/navigation/pageStack', () => ({ onBack() {}, usePage() {}, topPage() {} }))
vi.mock('@/chat/remarkNames', () => ({ useRemarkNames: () => ref(new Map([['CG-ben', '老本']])) }))
// Renders all rows, since the test has no layout.
vi.mock('virtua/vue', async () => {
  const { defineComponent, h } = await import('vue')
  const VList = defineComponent({
    props: { data: { type: Array, required: true } },
    setup(props, { slots, expose }) {
      expose({ scrollToIndex() {}, scrollTo() {} })
      return () =>
        h(
          'div',
          props.data.map(item => slots.default?.({ item })),
        )
    },
  })
  return { VList }
})

const person = (id: string, name: string): OrganizationNode => ({ id, name, type: 3, code: `CG-${id}` })
const group = (id: string, name: string, sysDeptInfo: OrganizationNode[]): OrganizationNode => ({
  id,
  name,
  type: 2,
  code: id,
  sysDeptInfo,
})
const ann = person('ann', '安')
useOrganizationStore().setOrganizationList([
  group('sales', '市场部', [ann, person('ben', '本')]),
  group('shop', '门店', [ann, person('cat', '凯')]),
  group('tech', '研发部', [person('dan', '丹'), group('lab', '实验室', [])]),
])

function open(props: {
  modelValue: string | string[] | null
  multiple?: boolean
  disabled?: boolean
  unlistedNames?: Record<string, string>
}) {
  const field = mount(PeopleField, { props: { label: '负责人：', ...props }, attachTo: document.body })
  const buttons = () => [...document.querySelectorAll('button')]
  const tap = async (name: string) => {
    buttons()
      .find(one => one.textContent?.trim().startsWith(name))!
      .click()
    await flushPromises()
  }
  const lines = () => [...document.querySelectorAll('.line .label')].map(line => line.textContent?.trim())
  const value = () => field.emitted('update:modelValue')?.at(-1)?.[0]
  return { field, tap, lines, value }
}

it('returns each person of ticked departments once, and keeps people who have left the company', async () => {
  const { field, tap, value } = open({
    modelValue: ['gone', 'friend', 'cat'],
    multiple: true,
    unlistedNames: { friend: '韩雪' },
  })
  await tap('已离职,韩雪,凯')
  await tap('市场部')
  await tap('本')
  expect(value()).toBeUndefined()
  await tap('确定(4)')
  expect(new Set(value() as string[])).toEqual(new Set(['gone', 'friend', 'cat', 'ann']))
  await field.get('[aria-label=清空]').trigger('click')
  expect(value()).toEqual([])
  field.unmount()
})

it('unticks a department with a second tap, also if it has an empty subdepartment', async () => {
  const { field, tap } = open({ modelValue: [], multiple: true })
  await tap('请选择')
  await tap('研发部')
  await tap('研发部')
  expect([...document.querySelectorAll('footer button')].map(b => b.textContent?.trim())).toEqual(['确定'])
  field.unmount()
})

it('chooses one person with a tap, and finds people by their remark', async () => {
  const { field, tap, lines, value } = open({ modelValue: 'ann' })
  await field.get('.van-field__label').trigger('click')
  await tap('门店')
  expect(toast).toHaveBeenCalledWith('请选择用户')
  expect(value()).toBeUndefined()
  const search = document.querySelector<HTMLInputElement>('input[type=search]')!
  search.value = '老'
  search.dispatchEvent(new Event('input'))
  await flushPromises()
  expect(lines()).toEqual(['本老本 · 市场部'])
  await tap('本')
  expect(value()).toBe('ben')
  expect(field.emitted('change')).toEqual([[[expect.objectContaining({ code: 'CG-ben' })]]])
  field.unmount()
})

it('keeps the chosen person after another tap on them', async () => {
  const { field, tap, value } = open({ modelValue: 'ben' })
  await tap('本')
  document.querySelector<HTMLElement>('.line [aria-checked=true]')!.click()
  await flushPromises()
  expect(value()).toBeUndefined()
  expect(field.emitted('change')).toHaveLength(1)
  field.unmount()
})

it('does not open if it is disabled', async () => {
  const { field, tap } = open({ modelValue: 'ann', disabled: true })
  await tap('安')
  await field.get('.van-field__label').trigger('click')
  expect(field.find('[aria-label=清空]').exists()).toBe(false)
  expect(document.querySelector('.van-popup')).toBeNull()
  field.unmount()
})
