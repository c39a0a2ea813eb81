// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { setCompanyTimeZone, toPhoneClock } from './formatting/dates'
import { useToday } from './useToday'

vi.mock('./navigation/pageStack', () => ({ usePage() {} }))

it("begins a new day in chats at the phone's midnight, not at the company's", () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  setCompanyTimeZone('Asia/Shanghai')
  vi.useFakeTimers({ now: new Date('2025-03-05 20:00') })
  const today = useToday(toPhoneClock)
  expect(today.value.getDate()).toBe(5)
  vi.advanceTimersByTime(5 * 3600_000)
  expect(today.value.getDate()).toBe(6)
  vi.useRealTimers()
  vi.unstubAllEnvs()
  setCompanyTimeZone()
})
