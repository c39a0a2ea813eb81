import type { Id, Page } from './records/common'
import type { TargetExecuteRecord, TargetPlanV2 } from './records/targets'
import { get, path, post, put, request } from './request'

export const getv2TargetList = (query: object) =>
  get<Page<TargetPlanV2>>('/targetplanv2/targetplan/list', query)
export const getv2TargetDetails = (targetId: Id) =>
  get<TargetPlanV2>(path('/targetplanv2/targetplan/detail', targetId))
export const getTargetEditInfo = (targetId: Id) =>
  get<TargetPlanV2>(path('/targetplanv2/targetplan', targetId))
export const targetAddOrEdit = (target: object, method: 'POST' | 'PUT') =>
  request({ url: '/targetplanv2/targetplan', method, data: target })
export const targetCancel = (target: { targetPlanId: Id }) => put('/targetplanv2/targetplan/cancel', target)

export const targetScheduleUpdate = (progress: object) => post('/targetplanv2/executeRecord', progress)
export const getScheduleList = (query: object) =>
  get<Page<TargetExecuteRecord>>('/targetplanv2/executeRecord/list', query)
/** Accepts (`status` 2) or rejects (3) reported progress. */
export const scheduleAudit = (audit: { targetPlanExecuteRecordId: Id; status: 2 | 3 }) =>
  put('/targetplanv2/executeRecord/check', audit)
