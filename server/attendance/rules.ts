import type { CardRule, LeaveRule, ReissueCardRule, ShiftVo } from '../../src/api/records/attendance'

export const dayShift: ShiftVo & { shiftId: string } = {
  shiftId: 'day',
  shiftType: 1,
  shiftName: '标准班次',
  noonBreakStime: '12:00',
  noonBreakEtime: '13:30',
  commuteTimes: 1,
  shiftTimeVos: [
    { shiftTimeId: 'day-1', shiftId: 'day', serialNumber: 1, officeTime: '09:00', closingTime: '18:00' },
  ],
}

/** Annual leave and time off for overtime can run out; leave for a reason that others can confirm needs a proof. */
export const leaveRules: LeaveRule[] = [1, 2, 3, 4, 5, 6, 7, 8].map(leaveType => ({
  leaveType,
  isLimit: [2, 8].includes(leaveType) ? 1 : 0,
  isProve: leaveType > 2 && leaveType < 8 ? 1 : 0,
}))

/** Ten days a year, in minutes. */
export const annualLeave = 10 * 7.5 * 60

export const makeupRule: CardRule & ReissueCardRule = {
  reissueCardRuleId: 'makeup',
  ruleName: '标准补卡规则',
  quantityRequested: 3,
  isMandatory: 1,
  reissueCardTimeLimit: 7,
}
