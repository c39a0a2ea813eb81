import type { Id, Page } from './records/common'
import type { PlanDetail, Project, StatusCount, Target, TargetProgress } from './records/projects'
import { get, path, post, put, request } from './request'

export const getProjectTypeList = () => get<{ id: string; name: string }[]>('/target-plan/v1/projectTypeList')
export const getProjectDataList = (form: object) => post<Page<Project>>('/target-plan/v1/pageList', form)
export const getProjectStatusCount = (form: object) =>
  post<StatusCount[]>('/target-plan/v1/totalGroupByStatus', form)
export const getWaitForMeProjectList = (form: object) =>
  post<Page<Project>>('/target-plan/v1/processPageList', form)
export const getWaitForMeProjectCount = () => post<StatusCount[]>('/target-plan/v1/processTipCount')

export const addProject = (project: object) => post<string>('/target-plan/v1/addTargetPlan', project)
export const editProject = (project: object) => put<string>('/target-plan/v1/updTargetPlan', project)
export const getProjectDetails = (planId: Id) =>
  get<Project>(path('/target-plan/v1/getTargetPlanInfo', planId))
export const getTargetInfo = getProjectDetails
/** How one detail of a plan came along. */
export const getchildTargetInfo = (detailId: Id) =>
  get<PlanDetail>(path('/target-plan/v1/detailHisByDetailId', detailId))
export const projectScheduleAdd = (progress: object) => put('/target-plan/v1/updDetailStatus', progress)
export const updataPrject = (change: { targetPlanId: Id; status: Id; describe?: string }) =>
  put('/target-plan/v1/updPlanStatus', change)
export const delProject = (planId: Id) => put(path('/target-plan/v1/delPlanById', planId))

// Targets

export const getv2TargetList = (query: object) => get<Page<Target>>('/targetplanv2/targetplan/list', query)
export const getv2TargetDetails = (targetId: Id) =>
  get<Target>(path('/targetplanv2/targetplan/detail', targetId))
/** The target as its form edits it. */
export const getTargetEditInfo = (targetId: Id) => get<Target>(path('/targetplanv2/targetplan', targetId))
export const targetAddOrEdit = (target: object, method: 'POST' | 'PUT') =>
  request<string>({ url: '/targetplanv2/targetplan', method, data: target })
export const targetCancel = (target: { targetPlanId: Id }) => put('/targetplanv2/targetplan/cancel', target)
export const targetScheduleUpdate = (progress: object) => post('/targetplanv2/executeRecord', progress)
export const getScheduleList = (query: object) =>
  get<Page<TargetProgress>>('/targetplanv2/executeRecord/list', query)
export const scheduleAudit = (audit: { targetPlanExecuteRecordId: Id; status: number }) =>
  put('/targetplanv2/executeRecord/check', audit)
