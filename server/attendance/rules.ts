import type { CardRule, LeaveRule, ReissueCardRule, ShiftVo } from '../../src/api/records/attendance'

export type Shift = ShiftVo & { shiftId: string }

/** All shifts have a break from 12:00 to 13:30. */
function shiftOf(
  shiftId: string,
  shiftName: string,
  shiftType: ShiftVo['shiftType'],
  pairs: [officeTime: string, closingTime: string][],
  allowances: Partial<ShiftVo['shiftTimeVos'][number]> = {},
): Shift {
  return {
    shiftId,
    shiftType,
    shiftName,
    noonBreakStime: '12:00',
    noonBreakEtime: '13:30',
    commuteTimes: pairs.length,
    shiftTimeVos: pairs.map(([officeTime, closingTime], index) => ({
      shiftTimeId: `${shiftId}-${index + 1}`,
      shiftId,
      serialNumber: index + 1,
      officeTime,
      closingTime,
      ...allowances,
    })),
  }
}

export const shifts = {
  day: shiftOf('day', '标准班次', 1, [['09:00', '18:00']]),
  split: shiftOf('split', '两段班次', 1, [
    ['08:30', '12:00'],
    ['13:30', '17:30'],
  ]),
  night: shiftOf('night', '夜班', 1, [['22:00', '06:00']], { earliestClockingTime: 120, clockLastTime: 240 }),
  flexible: shiftOf('flexible', '弹性班次', 2, [['09:30', '18:30']], {
    lateArrivalTime: 30,
    earlyLeaveTime: 30,
  }),
  free: shiftOf('free', '自由班次', 3, [['08:00', '16:00']]),
}
export type ShiftId = keyof typeof shifts

/** Annual leave and time off for overtime are limited. All other kinds except personal leave need a proof. */
export const leaveRules: LeaveRule[] = [1, 2, 3, 4, 5, 6, 7, 8].map(leaveType => ({
  leaveType,
  isLimit: [2, 8].includes(leaveType) ? 1 : 0,
  isProve: leaveType > 2 && leaveType < 8 ? 1 : 0,
}))

/** 10 days of 7.5 hours. */
export const annualLeaveMinutes = 10 * 7.5 * 60

export const makeupRule: CardRule & ReissueCardRule = {
  reissueCardRuleId: 'makeup',
  ruleName: '标准补卡规则',
  quantityRequested: 3,
  isMandatory: 1,
  reissueCardTimeLimit: 7,
}
