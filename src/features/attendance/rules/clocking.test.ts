import { expect, it } from 'vitest'
import { toCheckinStatus, confirmText, clockTimeProblem } from './clocking'
import { clockOf, dayOf, shiftOf } from './fixtures'
import { dayPoints } from './points'
import { distanceBetween, nearestPlace } from './range'

const at = (time: string) => new Date(`2025-03-0${time}`).getTime()
const pointOf = (times: string, index: number, minutes = {}, day = {}) =>
  dayPoints(dayOf({ shiftVo: shiftOf(times, minutes), ...day }))[index]

it.each([
  ['09:00-18:00', 0, { earliestClockingTime: 60 }, '4T07:59:50', '打卡时间早于规定时间'],
  ['09:00-18:00', 0, { earliestClockingTime: 60 }, '4T08:00', ''],
  ['09:00-18:00', 1, { clockLastTime: 120 }, '4T20:01', '打卡时间晚于规定时间'],
  ['09:00-18:00', 1, { clockLastTime: 120 }, '4T20:00:59', ''],
  ['22:00-06:00', 1, { clockLastTime: 120 }, '5T07:00', ''],
  ['22:00-06:00', 1, { clockLastTime: 120 }, '5T08:01', '打卡时间晚于规定时间'],
  ['09:00-18:00', 0, {}, '4T00:10', ''],
  ['09:00-18:00', 0, { shiftType: 3 }, '4T08:59', '自由班制上班打卡不能早于09:00'],
  ['09:00-18:00', 1, { shiftType: 3 }, '4T17:00', '自由班制下班打卡不能早于18:00'],
] as const)('checks the time for %s, point %d with %o at %s: "%s"', (times, index, minutes, now, problem) => {
  const shiftType = 'shiftType' in minutes ? minutes.shiftType : 1
  expect(clockTimeProblem(pointOf(times, index, minutes), { dayType: 1, shiftType }, at(now))).toBe(problem)
})

const work = { dayType: 1, shiftType: 1 } as const
it.each([
  ['09:00-18:00', 0, '4T08:59:59', work, { checkinStatus: 1 }],
  ['09:00-18:00', 0, '4T09:00', work, { checkinStatus: 2, lateArrivalTime: 1 }],
  ['09:00-18:00', 0, '4T09:12:40', work, { checkinStatus: 2, lateArrivalTime: 12 }],
  ['09:00-18:00', 1, '4T17:30', work, { checkinStatus: 3, earlyLeaveTime: 30 }],
  ['09:00-18:00', 1, '4T18:00', work, { checkinStatus: 1 }],
  ['22:00-06:00', 1, '5T06:00', work, { checkinStatus: 1 }],
  ['22:00-06:00', 1, '4T23:00', work, { checkinStatus: 3, earlyLeaveTime: 420 }],
  ['09:00-18:00', 0, '4T10:00', { dayType: 2, shiftType: 1 }, { checkinStatus: 1 }],
  ['09:00-18:00', 0, '4T10:00', { dayType: 1, shiftType: 3 }, { checkinStatus: 1 }],
] as const)('returns the status for %s, point %d at %s', (times, index, now, kind, judged) => {
  expect(toCheckinStatus(pointOf(times, index), kind, at(now))).toEqual(judged)
})

const minutes = { lateArrivalTime: 10, earlyLeaveTime: 10 }
it.each([
  [0, '4T09:05', false, '上班打卡 09:00'],
  [0, '4T09:11', false, '迟到打卡'],
  [0, '4T09:11', true, '迟到打卡，且不在打卡范围内是否确认打卡？\n确认后需要拍照'],
  [1, '4T17:49', false, '早退打卡'],
  [1, '4T17:50', true, '不在打卡范围内是否确认打卡？\n确认后需要拍照'],
] as const)('returns the text of the confirmation at point %d, %s', (index, now, isOutside, text) => {
  expect(confirmText(pointOf('09:00-18:00', index, minutes), work, isOutside, at(now))).toBe(text)
})

it.each([
  [
    'a clock is there',
    dayOf({ clocks: [clockOf(1, '2025-03-04 08:50:00')] }),
    '您已经打卡，确认更新打卡吗？',
  ],
  ['a morning off', dayOf({ leave: [['2025-03-04 09:00:00', '2025-03-04 12:00:00']] }), '上班打卡 09:00'],
])('does not warn about lateness with %s', (_, day, text) => {
  expect(confirmText(dayPoints(day)[0], work, false, at('4T13:40'))).toBe(text)
})

it('allows clocking in before overtime, but measures lateness from the start of the shift', () => {
  const overtimeBegin = '2025-03-04 18:00:00'
  const point = pointOf('22:00-06:00', 0, { earliestClockingTime: 120 }, { overtimeBegin })
  expect(clockTimeProblem(point, work, at('4T16:00'))).toBe('')
  expect(clockTimeProblem(point, work, at('4T15:59'))).toBe('打卡时间早于规定时间')
  expect(toCheckinStatus(point, work, at('4T21:59'))).toEqual({ checkinStatus: 1 })
})

it('allows clocking out after overtime', () => {
  const overtimeEnd = '2025-03-05 11:00:00'
  const point = pointOf('22:00-06:00', 1, { clockLastTime: 240 }, { overtimeEnd })
  expect(clockTimeProblem(point, work, at('5T15:00'))).toBe('')
  expect(clockTimeProblem(point, work, at('5T15:01'))).toBe('打卡时间晚于规定时间')
})

const place = {
  punchSettingId: '1',
  shiftId: 'day',
  location: '总部',
  latitude: 31,
  longitude: 121,
  distance: 300,
}
const metre = 1 / distanceBetween({ latitude: 31, longitude: 121 }, { latitude: 32, longitude: 121 })
it.each([
  ['inside', [place], 350, 0],
  ['outside', [place], 450.4, 50],
  ['nearer to the other', [{ ...place, latitude: 31 - 500 * metre }, place], 450.4, 50],
  ['no coordinates', [{ ...place, latitude: 0 }], 9000, 0],
  ['no place', [], 9000, 0],
])('measures the distance to the range: %s', (_, places, metres, mLen) => {
  const range = nearestPlace(places, { latitude: 31 + metres * metre, longitude: 121 })
  expect(range.metresOutside).toBe(mLen)
})

it('measures long distances on the earth', () => {
  const way = distanceBetween({ latitude: 39.9, longitude: 116.4 }, { latitude: 31.23, longitude: 121.47 })
  expect(way / 1000).toBeCloseTo(1066, -1)
  expect(distanceBetween(place, place)).toBe(0)
})
