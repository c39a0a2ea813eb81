import { expect, it } from 'vitest'
import { daysHoursMinutes, overdueText, type FlowEntry } from './flow'

it.each([
  [0, '0天0时0分'],
  [59, '0天0时59分'],
  [61, '0天1时1分'],
  [1440, '1天0时0分'],
  [1500, '1天1时0分'],
  [-5, '0天0时-5分'],
])('%d minutes are %s', (minutes, text) => expect(daysHoursMinutes(minutes).text).toBe(text))

const sponsor: FlowEntry = { type: 0, name: '', createTime: '2025-03-06 09:00:00' }
const passed: FlowEntry = { type: 2, name: '', status: 2, time: '2025-03-06 10:00:00', limitTime: 120 }

it.each([
  ['after its limit', [sponsor, passed, { ...passed, status: 1 }], '12:30', '已超时0天0时30分'],
  ['before its limit', [sponsor, passed, { ...passed, status: 1 }], '11:59', ''],
  ['without a limit', [sponsor, passed, { ...passed, limitTime: 0 }], '23:59', ''],
  ['after a step that waits', [sponsor, { ...passed, status: 1 }, passed], '23:59', ''],
  ['first, counted from the start', [sponsor, passed], '11:30', '已超时0天0时30分'],
] as [string, FlowEntry[], string, string][])('timeout of a step %s', (_, flow, time, text) => {
  expect(overdueText(flow, flow.at(-1)!, new Date(`2025-03-06T${time}`).getTime())).toBe(text)
})
