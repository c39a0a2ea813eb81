import { expect, it } from 'vitest'
import type { WorkflowDetails } from '@/api/records/approvals'
import { builtInRows } from './display'

const span = { stime: '2025-03-05 19:00:00', etime: '2025-03-05 20:30:00' }
const record = { ...span, attachment: '', reason: '上线', remark: '', duration: 90 }
const trip = {
  ...record,
  departureLocation: '上海',
  destinationLocation: '杭州',
  otherTransportationMethod: '船',
}

/** The first number is the type of the approval: 1 is leave, 4 is attendance. */
it.each<[number, number, Partial<WorkflowDetails>, string]>([
  [
    1,
    2,
    {
      AdLeaveInfo: {
        ...record,
        leaveType: 2,
        details: [{ ...record, leaveDate: '', leaveType: 2, userId: '' }],
      },
    },
    '开始时间 结束时间 总时长=1.5小时 请假详情 附件 理由=上线 备注',
  ],
  [
    4,
    1,
    { AdOutingRecord: { ...record, outingPerson: '', duration: 0 } },
    '开始时间 结束时间 总时长=- 附件 理由=上线 备注',
  ],
  [
    4,
    2,
    { AdBusinessTripRecord: { ...trip, transportationMethod: 4 } },
    '开始时间 结束时间 出发地=上海 目的地=杭州 交通工具=其他 其他交通工具=船 附件 理由=上线 备注',
  ],
  [
    4,
    2,
    { AdBusinessTripRecord: { ...trip, transportationMethod: 2 } },
    '开始时间 结束时间 出发地=上海 目的地=杭州 交通工具=火车/高铁 附件 理由=上线 备注',
  ],
  [4, 3, {}, '开始时间=- 结束时间=- 总时长=- 兑换方式=加班费 附件 理由 备注'],
  [4, 4, {}, '考勤日期=- 补卡时间=- 补卡类型=下班卡 补卡原因 附件'],
  [3, 1, {}, ''],
])('shows the built-in form of type %d.%d for %j', (workflowType, workflowSubtype, details, lines) => {
  const shown = builtInRows(details, { workflowType, workflowSubtype }).map(row => {
    const value = 'value' in row ? row.value : ''
    return value && !String(value).startsWith('2025') ? `${row.label}=${value}` : row.label
  })
  expect(shown.join(' ')).toBe(lines)
})
