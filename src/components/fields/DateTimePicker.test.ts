// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import DateTimePicker from './DateTimePicker.vue'

it('opens at an initial value that loads late, but keeps wheels that the user has turned', async () => {
  const picker = mount(DateTimePicker, {
    props: { show: false, mode: 'date' },
    global: { stubs: { AppPopup: { template: '<div><slot /></div>' } } },
  })
  const wheels = picker.getComponent({ name: 'van-picker' })
  await picker.setProps({ show: true })
  await picker.setProps({ initialAt: new Date('2025-03-05T00:00').getTime() })
  expect(wheels.props('modelValue')).toEqual([2025, 3, 5])

  await wheels
    .findAll('[role=button]')
    .find(option => option.text() === '9日')!
    .trigger('click')
  await picker.setProps({ initialAt: new Date('2025-04-01T00:00').getTime() })
  expect(wheels.props('modelValue')).toEqual([2025, 3, 9])
})
