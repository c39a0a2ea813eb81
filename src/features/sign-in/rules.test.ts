import { expect, it } from 'vitest'
import { isAccountName, isPhoneNumber, isStrongPassword } from './rules'

it.each([
  [
    isPhoneNumber,
    ['13800000001', '19912345678'],
    ['12912345678', '1380000000', '138000000012', ' 13800000001'],
  ],
  [isAccountName, ['abcdefg8', '123456'], ['abcde', 'abc_def', '陈一诺123', 'a1234567890123456']],
  [
    isStrongPassword,
    ['Abc123', 'abc12!', 'abc12_', 'Abc 12', 'aB3$aB3$'],
    ['abcdef123456', 'Ab1$x', 'Abcdefgh1234567890x'],
  ],
])('%o accepts only valid texts', (rule, good, bad) => {
  expect(good.filter(text => !rule(text))).toEqual([])
  expect(bad.filter(rule)).toEqual([])
})
