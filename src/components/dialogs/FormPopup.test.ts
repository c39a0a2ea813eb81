// @vitest-environment jsdom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import FormPopup from './FormPopup.vue'

it('can be closed and opened again while the list loads after saving', async () => {
  const reloads: (() => void)[] = []
  const form = { text: '' }
  const popup = mount(FormPopup, {
    props: {
      show: false,
      title: '',
      form,
      save: async (close: () => void) => close(),
      reload: () => new Promise<void>(resolve => reloads.push(resolve)),
      'onUpdate:show': (show: boolean) => popup.setProps({ show }),
    },
  })
  const submit = async () => {
    await popup.get('form').trigger('submit')
    await flushPromises()
  }
  await popup.setProps({ show: true })
  form.text = 'first'
  await submit()
  expect(popup.props('show')).toBe(true)
  await popup.get('footer button').trigger('click')
  expect(popup.props('show')).toBe(false)

  await popup.setProps({ show: true })
  reloads[0]()
  await flushPromises()
  expect(popup.props('show')).toBe(true)
  await submit()
  reloads[1]()
  await flushPromises()
  expect(popup.props('show')).toBe(false)
})
