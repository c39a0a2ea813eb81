import type {
  CheckinRecordDetailsVo,
  CheckinState,
  PersonalAttendanceRecordVo,
  ShiftTimeVo,
  ShiftVo,
} from '@/api/records/attendance'

/** Creates a shift from its times: "09:00-18:00", or several pairs. */
export const shiftOf = (
  times: string,
  { shiftType = 1, ...allowances }: Partial<ShiftTimeVo> & Pick<Partial<ShiftVo>, 'shiftType'> = {},
): ShiftVo => {
  const pairs = times.split(' ').map(pair => pair.split('-'))
  return {
    shiftType,
    shiftName: times,
    noonBreakStime: '12:00',
    noonBreakEtime: '13:00',
    commuteTimes: pairs.length,
    shiftTimeVos: pairs.map(([officeTime, closingTime], index) => ({
      shiftTimeId: `${index}`,
      shiftId: 'day',
      serialNumber: index + 1,
      officeTime,
      closingTime,
      ...allowances,
    })),
  }
}

/** Creates a clock record with one state in its history. */
export function clockOf(
  checkinType: 1 | 2,
  checkinTime: string,
  {
    workflowId,
    commuteTimes = 1,
    ...more
  }: Partial<CheckinState> & {
    workflowId?: string
    commuteTimes?: number
    punchingTimeRequirements?: string
  } = {},
): CheckinRecordDetailsVo {
  const state = {
    checkinTime,
    checkinType,
    commuteTimes,
    checkinStatus: 1,
    locationStatus: 1,
    cardPunchingMethod: 1,
    location: '',
    latitude: 31,
    longitude: 121,
    ...more,
  } as const
  return {
    ...state,
    workflowId,
    checkinRecordId: 'record',
    checkinRecordDetailsId: `${commuteTimes}${checkinType}`,
    checkinRecordDetailsHis: [{ ...state, checkinRecordDetailsHisId: 'state' }],
  }
}

/** Creates a Tuesday with a shift from nine to six. */
export const dayOf = ({
  clocks = [],
  leave = [],
  ...more
}: Partial<PersonalAttendanceRecordVo> & {
  clocks?: CheckinRecordDetailsVo[]
  leave?: [string, string][]
} = {}): PersonalAttendanceRecordVo => ({
  date: '2025-03-04',
  shiftType: 1,
  shiftId: 'day',
  shiftVo: shiftOf('09:00-18:00'),
  hireDate: '2024-01-02',
  leaveInfoDetailVos: leave.map(([stime, etime]) => ({ stime, etime })),
  outingRecordList: [],
  businessTripRecordList: [],
  overtimeRecordDetailVos: [],
  ...(clocks.length && { checkinRecordVo: { checkinRecordId: 'record', checkinRecordDetailsVos: clocks } }),
  ...more,
})
