// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { Field, Form, type FormInstance } from 'vant'
import { expect, it } from 'vitest'
import { h } from 'vue'
import { blankCustomer, rules } from './customer'

const complete = {
  customerName: '晨光科技',
  customerNumber: 'C-1',
  customerTypeId: '7',
  sourceId: 3,
  industry: 12,
  scale: 5,
  progress: 1,
  starLevel: 1,
  region: 12,
}

it.each<[string, Record<string, unknown>, unknown[]]>([
  ['a blank form', blankCustomer(), Object.values(rules).map(([rule]) => rule.message)],
  ['a complete form', complete, []],
  ['a region kept as text', { ...complete, region: '12' }, ['请选择所属区域']],
])('validates %s', async (_, form, messages) => {
  const fields = Object.entries(rules).map(([name, rules]) =>
    h(Field, { name, rules, modelValue: form[name] as string }),
  )
  const { vm } = mount(Form, { slots: { default: () => fields } })
  const errors = await (vm as unknown as FormInstance).validate().then(
    () => [],
    errors => errors,
  )
  expect(errors.map(({ message }: { message: string }) => message)).toEqual(messages)
})
