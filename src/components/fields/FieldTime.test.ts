// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import FieldTime from './FieldTime.vue'

it('shows the period as it is stored, or shorter', () => {
  const period = { startTime: '2025-03-05 08:00:00', endTime: '' }
  const textOf = (props: object) => mount(FieldTime, { props: { modelValue: period, ...props } }).text()
  expect(textOf({})).toBe('2025-03-05 08:00:00-结束时间')
  expect(textOf({ shown: 'yyMMddHHmm' })).toBe('2025-03-05 08:00-结束时间')
})
