import { expect, it } from 'vitest'
import { formatTime, recordingDuration } from './meeting'

it('formats dates whose offset has no colon, and ignores invalid ones', () => {
  const moment = '2025-03-04T09:05:00'
  expect(formatTime(moment)).toBe('03月04日 09:05')
  expect(formatTime(`${moment}.000+0800`)).toBe(formatTime(new Date(`${moment}+08:00`).toISOString()))
  expect([formatTime(''), formatTime('soon')]).toEqual(['', ''])
})

it.each([
  [5.9, '0:05'],
  [750, '12:30'],
  [4500, '75:00'],
])('formats a duration of %d s', (seconds, text) => {
  expect(recordingDuration(seconds)).toBe(text)
})
