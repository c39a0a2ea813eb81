// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import PeriodInput from './PeriodInput.vue'

it('shows the period in its stored format, or in a shorter one', () => {
  const period = { startTime: '2025-03-05 08:00:00', endTime: '' }
  const textOf = (props: object) => mount(PeriodInput, { props: { modelValue: period, ...props } }).text()
  expect(textOf({})).toBe('2025-03-05 08:00:00-结束时间')
  expect(textOf({ displayFormat: 'yyMMddHHmm' })).toBe('2025-03-05 08:00-结束时间')
})
