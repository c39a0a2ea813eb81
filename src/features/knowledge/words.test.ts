import { expect, it } from 'vitest'
import { readingTimeText } from '@/components/viewers/readingTimeText'
import { checkPermissions } from './article/articles'
import { toChineseNumber } from './details/toChineseNumber'

it.each([
  [undefined, '0时0分0秒'],
  [59, '0时0分59秒'],
  [3600, '1时0分0秒'],
  [3725, '1时2分5秒'],
])('formats %s seconds of reading as %s', (seconds, text) => expect(readingTimeText(seconds)).toBe(text))

it.each([
  [1, '一'],
  [10, '十'],
  [12, '十二'],
  [20, '二十'],
  [99, '九十九'],
  [100, '100'],
])('writes %d as %s', (number, text) => expect(toChineseNumber(number)).toBe(text))

it('reads each permission from its own bit', () => {
  expect([0, 1, 2].map(bit => checkPermissions(5, bit))).toEqual([true, false, true])
  expect([0, 4].map(bit => checkPermissions(0, bit))).toEqual([false, false])
})
