import type { PunchSetting } from '../../src/api/records/attendance'
import { formatDate } from '../../src/app/formatting/dates'
import { toCheckinStatus } from '../../src/features/attendance/rules/clocking'
import { addDays, minute, toTimestamp } from '../../src/app/formatting/dateMath'
import { clockPoints } from '../../src/features/attendance/rules/points'
import { addApprovalSamples, type ApprovalSample } from '../approvals/seed'
import type { Services } from '../services'
import { attendanceOf, type ClockedState } from './attendance'
import { shifts, type ShiftId } from './rules'

const places: Pick<PunchSetting, 'location' | 'latitude' | 'longitude' | 'distance'>[] = [
  { location: '晨光科技总部', latitude: 31.2354, longitude: 121.5016, distance: 300 },
  { location: '晨光科技研发中心', latitude: 31.2048, longitude: 121.5903, distance: 200 },
]
const customer = { location: '上海市-闵行区-客户现场', latitude: 31.1128, longitude: 121.3817 }

const shiftIds: Record<string, ShiftId> = {
  linxm: 'day',
  chenyn: 'day',
  wujj: 'split',
  hejs: 'night',
  liusy: 'flexible',
  zhengkx: 'free',
  zhoumy: 'day',
  zhaozx: 'day',
  sunrx: 'day',
  huangyt: 'day',
  mawj: 'day',
  gaoyh: 'day',
}

/**
 * Minutes from the due time to the clock-in (`on`) and clock-out (`off`). Undefined: forgotten. `outside`: clocked in
 * at a customer's.
 */
interface DayPattern {
  on?: number
  off?: number
  outside?: boolean
}
const dayPatterns: DayPattern[] = [
  { on: -8, off: 4 },
  { on: -3, off: 35 },
  { on: 12, off: 6 },
  { on: -15, off: 2 },
  { on: -5, off: -25 },
  { on: -6, off: 11 },
  { on: -4 },
  { on: -2, off: 8, outside: true },
  { on: -11, off: 20 },
  { on: -7, off: 3 },
  {},
]

/** Creates two months of attendance, up to yesterday. */
export function seedAttendance(services: Services, companyId: string) {
  const { people, now } = services
  if (!people.hasSamplePeople(companyId)) return
  const attendance = attendanceOf(services)
  for (const place of places) attendance.places.insert(place, { companyId })

  const hireDate = addDays(now(), -61)
  const workDays = Array.from({ length: 60 }, (_, index) => addDays(now(), -1 - index)).filter(
    date => new Date(toTimestamp(date)).getDay() % 6,
  )

  /** Lin's special days: without a clock-out, with overtime, and off. */
  const [forgotten, late, off] = [workDays[3], workDays[8], workDays[11]]
  const linsPatterns: Record<string, DayPattern> = {
    [forgotten]: { on: -5 },
    [late]: { on: 12, off: 185 },
    [off]: {},
  }

  for (const [personIndex, [userName, shiftId]] of Object.entries(shiftIds).entries()) {
    const { userId } = people.byUserName(userName)
    attendance.plans.insert({ shiftId, hireDate }, { companyId, ownerId: userId })
    const kind = { dayType: 1, shiftType: shifts[shiftId].shiftType } as const
    for (const [index, date] of workDays.entries()) {
      // Chen was absent on the last working day.
      const usualPattern = dayPatterns[(index + personIndex * 5 + 5) % dayPatterns.length]
      const pattern =
        (userName === 'linxm' && linsPatterns[date]) || (userName === 'chenyn' && !index ? {} : usualPattern)
      const states = clockPoints(shifts[shiftId], date).flatMap((point): ClockedState[] => {
        const minutes = point.checkinType === 1 ? pattern.on : pattern.off
        if (minutes === undefined) return []
        // In free shifts, people can't clock in or out early.
        const shift = kind.shiftType === 3 ? Math.abs(minutes) : minutes
        const time = toTimestamp(point.clockInTime) + shift * minute
        if (time > now()) return []
        const isOutside = pattern.outside && point.checkinType === 1
        const { location, latitude, longitude } = isOutside ? customer : places[0]
        return [
          {
            ...toCheckinStatus(point, kind, time),
            checkinType: point.checkinType,
            commuteTimes: point.serialNumber,
            checkinTime: formatDate(time),
            locationStatus: isOutside ? 2 : 1,
            cardPunchingMethod: 1,
            location,
            latitude,
            longitude,
            punchingTimeRequirements: point.clockInTime,
          },
        ]
      })
      if (states.length) attendance.storeClocks(userId, date, states)
    }
  }

  const daysSince = (date: string) =>
    Math.round((toTimestamp(addDays(now(), 0)) - toTimestamp(date)) / (24 * 60 * minute))
  const samples: ApprovalSample[] = [
    {
      from: 'linxm',
      template: '事假申请',
      title: '孩子家长会',
      daysAgo: daysSince(off) + 1,
      span: [-daysSince(off), '09:00', -daysSince(off), '18:00'],
      reason: '需要到场',
      decisions: [100, 100],
    },
    {
      from: 'linxm',
      template: '加班申请',
      title: '版本发布',
      daysAgo: daysSince(late),
      span: [-daysSince(late), '18:30', -daysSince(late), '21:00'],
      exchangeMethod: 2,
      reason: '夜间发布',
      decisions: [100, 100],
    },
    {
      from: 'linxm',
      template: '补卡申请',
      title: '下班忘记打卡',
      daysAgo: daysSince(forgotten) - 1,
      card: { attendanceDate: forgotten, makeupCardTime: `${forgotten} 18:10`, checkinType: 2 },
      reason: '手机没电',
      decisions: [100],
    },
  ]
  addApprovalSamples(services, companyId, samples)
}
