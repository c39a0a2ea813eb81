import { afterEach, describe, expect, it, vi } from 'vitest'
import {
  dateOf,
  followClocks,
  formatDate,
  getWeek,
  isBeforeDay,
  isToday,
  onPhoneClock,
  timeToDate,
} from './dates'
import { dayAfter } from './moments'

afterEach(() => followClocks())

describe('a phone in another time zone than the company', () => {
  it.each([
    ['2026-01-15 07:30:00', '2026-01-15T12:30:00Z'],
    ['2026-07-15 08:30:00', '2026-07-15T12:30:00Z'],
    ['2026-12-31 23:00:00', '2027-01-01T04:00:00Z'],
    ['2026-03-08 03:00:00', '2026-03-08T07:00:00Z'],
  ])('reads and shows %s by the clocks of the company', (text, moment) => {
    followClocks('America/New_York')
    expect(formatDate(Date.parse(moment))).toBe(text)
    expect(timeToDate(text)?.toISOString()).toBe(new Date(moment).toISOString())
  })

  it('knows its days', () => {
    followClocks('Asia/Shanghai')
    const now = Date.parse('2026-03-01T17:00:00Z')
    expect(isToday('2026-03-02 23:59', now)).toBe(true)
    expect(isBeforeDay('2026-02-28', 2, now)).toBe(true)
    expect(getWeek(now).label).toBe('星期一')
    expect(dayAfter('2026-02-28', 1)).toBe('2026-03-01')
    expect(dateOf(2026, 3, 0).toISOString()).toBe('2026-02-27T16:00:00.000Z')
  })

  it('knows hours that its own clock skips', () => {
    vi.stubEnv('TZ', 'America/New_York')
    expect(new Date('2026/03/08 02:30').getHours()).toBe(3)
    followClocks('Asia/Shanghai')
    for (const text of ['2026-03-08 02:30:00', '2026-03-09 00:00:00'])
      expect(formatDate(timeToDate(text))).toBe(text)
    expect(formatDate(timeToDate('2026-03-08 24:00'))).toBe('2026-03-09 00:00:00')
    vi.unstubAllEnvs()
  })

  it('keeps its own clock for chats', () => {
    const sent = Date.parse('2026-07-15T12:30:00Z')
    const onThisMachine = formatDate(sent)
    followClocks('Pacific/Auckland')
    expect(formatDate(onPhoneClock(sent))).toBe(onThisMachine)
  })
})
