import type { AttendanceStatistics } from '@/api/records/attendance'
import { roundToTenth } from '@/app/formatting/values'

type Sum = Exclude<keyof AttendanceStatistics, 'personalAttendanceRecordVos'>

const totalRows: [label: string, key: Sum, unit: '天' | '次' | '小时'][] = [
  ['出勤天数', 'attendanceDays', '天'],
  ['旷工天数', 'absenteeismCount', '天'],
  ['平均工时', 'averageWorkMinutes', '小时'],
  ['加班申请时长', 'overtimeApplyDuration', '小时'],
  ['实际加班时长', 'actualOvertimeDuration', '小时'],
  ['实际加班转工资时长', 'actualOvertimePayDuration', '小时'],
  ['休息天数', 'restDays', '天'],
  ['补卡', 'cardReplenishmentRequestCount', '次'],
  ['缺卡', 'missingCardCount', '次'],
  ['迟到', 'lateCount', '次'],
  ['早退', 'earlyLeaveCount', '次'],
  ['外勤', 'fieldWorkCount', '次'],
]

/** The server sends durations in minutes. */
export const monthTotals = (sums: Partial<AttendanceStatistics>) =>
  totalRows.map(([label, key, unit]) => {
    const value = sums[key] || 0
    return {
      label,
      value: `${unit === '小时' && value ? roundToTenth(value / 60).toFixed(1) : value}${unit}`,
    }
  })
