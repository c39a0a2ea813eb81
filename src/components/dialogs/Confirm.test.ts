// @vitest-environment jsdom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { refusalListener } from '@/api/refusals'
import Confirm from './Confirm.vue'

vi.mock('@/app/navigation/pageStack', () => ({ onBack() {}, usePage() {}, topPage() {} }))

it('runs the operation once at a time, and stays open until the parent closes it', async () => {
  let finish = () => {}
  const confirmMethod = vi.fn(() => new Promise<void>(resolve => (finish = resolve)))
  const dialog = mount(Confirm, { props: { confirmMethod, params: 'order-1' } })
  dialog.vm.showView()
  await dialog.vm.$nextTick()
  const button = dialog.get('button.confirm')
  await button.trigger('click')
  await button.trigger('click')
  expect(confirmMethod.mock.calls).toEqual([['order-1']])

  finish()
  await flushPromises()
  expect(dialog.emitted('cancel')).toBeUndefined()
  await button.trigger('click')
  expect(confirmMethod).toHaveBeenCalledTimes(2)
  dialog.vm.cancel()
  expect(dialog.emitted('cancel')).toHaveLength(1)
})

it.each([
  [undefined, 1],
  ['理由', undefined],
])('closes after a refusal by the server, unless there is a text field: %s', async (text, closed) => {
  const confirmMethod = () => Promise.resolve(refusalListener()?.())
  const dialog = mount(Confirm, { props: { confirmMethod, text } })
  dialog.vm.showView()
  await dialog.vm.$nextTick()
  await dialog.get('button.confirm').trigger('click')
  await flushPromises()
  expect(dialog.emitted('cancel')?.length).toBe(closed)
})
