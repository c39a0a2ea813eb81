// @vitest-environment jsdom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { ref } from 'vue'
import type { OrganizationNode } from '@/api/records/people'
import UserPickerPage from './UserPickerPage.vue'

const person = (id: string): OrganizationNode => ({ id, name: id, code: `CG-${id}`, type: 3 })
const [ann, ben, eve] = ['ann', 'ben', 'eve'].map(person)
const tree: OrganizationNode[] = [
  {
    id: 'c',
    name: 'c',
    code: 'c',
    type: 1,
    sysDeptInfo: [{ ...person('d'), type: 2, sysDeptInfo: [ann, ben, eve] }],
  },
]
const answers = vi.hoisted((): OrganizationNode[][] => [])
vi.mock('@/api/people', () => ({ getOrganizing: async () => ({ data: tree }) }))
vi.mock('@/chat/remarkNames', () => ({ useRemarkNames: () => ref(new Map([['CG-ben', '老本']])) }))
vi.mock('@/app/navigation/pageStack', () => ({
  onBack() {},
  usePage() {},
  topPage() {},
  closeOrGoBack() {},
  useAnswer: () => (answer: OrganizationNode[]) => answers.push(answer),
}))
// Draws every row, since tests have no screen.
vi.mock('@/components/lists/VirtualList.vue', async () => {
  const { defineComponent, h } = await import('vue')
  const VirtualList = defineComponent({
    props: { data: { type: Array, required: true } },
    setup:
      (props, { slots }) =>
      () =>
        h(
          'ul',
          props.data.map(item => slots.default?.({ item })),
        ),
  })
  return { default: VirtualList }
})

it.each<
  [
    string,
    { list: (string | { id: string })[]; nonCancel?: boolean },
    tapped: string[],
    count: number,
    answer: string[],
  ]
>([
  ['nobody', { list: [] }, [], 0, []],
  ['who is tapped, the newest first', { list: [] }, ['ann', 'eve'], 2, ['eve', 'ann']],
  ['people who were chosen before', { list: [ann, ben] }, [], 2, ['ben', 'ann']],
  ['not who is taken out again', { list: [ann, ben] }, ['ann'], 1, ['ben']],
  [
    'only those added to people who stay',
    { list: ['ann', 'ben'], nonCancel: true },
    ['ann', 'eve'],
    3,
    ['eve'],
  ],
  ['nobody given by id, also taken out', { list: ['ann', 'ben'] }, ['ann'], 1, []],
])('returns %s', async (_, conf, tapped, count, answer) => {
  const page = mount(UserPickerPage, { props: conf })
  await flushPromises()
  const button = (text: string) => page.findAll('button').find(one => one.text().includes(text))!
  for (const name of tapped) await button(name).trigger('click')
  expect(button('已选择').text()).toBe(`已选择: ${count}人`)
  await button('确定').trigger('click')
  expect(answers.pop()!.map(({ id }) => id)).toEqual(answer)
  page.unmount()
})
