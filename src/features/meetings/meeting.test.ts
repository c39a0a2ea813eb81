import { expect, it } from 'vitest'
import { formatTime, recordingLength } from './meeting'

const moment = '2025-03-04T09:05:00'
it.each([
  ['mdhm', '03月04日 09:05'],
  ['ym', '2025年03月'],
  ['ymd', '2025年03月04日'],
  ['full', '2025年03月04日 09:05'],
  ['other' as 'ym', ''],
] as const)('writes a moment as %s', (format, text) => {
  expect(formatTime(moment, format)).toBe(text)
})

it('reads an offset without a colon, and nothing from what is no moment', () => {
  const inChina = new Date(`${moment}+08:00`).toISOString()
  expect(formatTime(`${moment}.000+0800`)).toBe(formatTime(inChina))
  expect([formatTime(''), formatTime(undefined), formatTime('soon')]).toEqual(['', '', ''])
})

it.each([
  [5.9, '0:05'],
  [750, '12:30'],
  [4500, '75:00'],
])('writes %d s as a length', (seconds, text) => {
  expect(recordingLength(seconds)).toBe(text)
})
