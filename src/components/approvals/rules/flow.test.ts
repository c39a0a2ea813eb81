import { expect, it } from 'vitest'
import type { ApprovalStep, WorkflowDetails } from '@/api/records/approvals'
import { mToDaysHoursMinutes, overdueText, receiverOf, type FlowEntry } from './flow'

it.each([
  [0, '0天0时0分'],
  [59, '0天0时59分'],
  [61, '0天1时1分'],
  [1440, '1天0时0分'],
  [1500, '1天1时0分'],
  [-5, '0天0时-5分'],
])('%d minutes are %s', (minutes, text) => expect(mToDaysHoursMinutes(minutes).text).toBe(text))

/** Approvals with steps of these chat accounts; the one at `detailSort` decides. */
const approval = (codes: string[], detailSort: unknown = 1) =>
  ({
    mod: { detailSort, sponsorCode: 'sponsor' },
    // The order of the flow is that of `sort`.
    details: codes
      .map((approverCode, index) => ({ approverCode, sort: index + 1 }) as ApprovalStep)
      .reverse(),
  }) as WorkflowDetails

it.each([
  ['new', ['a', 'b'], 1, 'a', null],
  ['new', ['', '', 'c'], 1, 'c', null],
  ['new', ['', '', '', 'd'], 1, undefined],
  ['new', [''], 1, undefined],
  ['pass', ['a', 'b'], 1, 'b', 1],
  ['pass', ['a', '', 'c'], 1, 'c', 1],
  ['pass', ['a', 'b'], 2, 'sponsor', 2],
  ['pass', ['a', ''], 1, 'sponsor', 2],
  ['pass', ['a', '', '', '', 'e'], 1, undefined],
  ['pass', ['a', 'b'], '1', undefined],
  ['rebut', ['a', 'b'], 1, 'sponsor', 2],
] as const)(
  '%s with the approvers %j at step %j tells %s',
  (action, codes, sort, code, status?: 1 | 2 | null) => {
    const receiver = receiverOf(approval([...codes], sort), action)
    expect(receiver?.code).toBe(code)
    expect(receiver?.status).toBe(status)
  },
)

const sponsor: FlowEntry = { type: 0, name: '', createTime: '2025-03-06 09:00:00' }
const passed: FlowEntry = { type: 2, name: '', status: 2, time: '2025-03-06 10:00:00', limitTime: 120 }

it.each([
  ['after its limit', [sponsor, passed, { ...passed, status: 1 }], '12:30', '已超时0天0时30分'],
  ['before its limit', [sponsor, passed, { ...passed, status: 1 }], '11:59', ''],
  ['without a limit', [sponsor, passed, { ...passed, limitTime: 0 }], '23:59', ''],
  ['after a step that waits', [sponsor, { ...passed, status: 1 }, passed], '23:59', ''],
  ['first, counted from the start', [sponsor, passed], '11:30', '已超时0天0时30分'],
] as [string, FlowEntry[], string, string][])('a step %s', (_, flow, time, text) => {
  expect(overdueText(flow, flow.at(-1)!, new Date(`2025-03-06T${time}`).getTime())).toBe(text)
})
