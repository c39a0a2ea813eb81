// @vitest-environment jsdom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { refusalListener } from '@/api/refusals'
import Question from './Question.vue'

vi.mock('@/app/navigation/pageStack', () => ({ onBack() {}, usePage() {}, topPage() {} }))

it.each([true, false])('closes after the list has loaded again. Done: %s, or else refused', async isDone => {
  let loaded = () => {}
  const run = async () => isDone || !!refusalListener()?.()
  const reload = () => new Promise<void>(resolve => (loaded = resolve))
  const dialog = mount(Question, { props: { run, reload } })
  await flushPromises()
  const popup = dialog.getComponent({ name: 'VanPopup' })
  await dialog.get('button.confirm').trigger('click')
  await flushPromises()
  expect(popup.props('show')).toBe(true)
  loaded()
  await flushPromises()
  expect(popup.props('show')).toBe(false)
})
