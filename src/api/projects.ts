import type { Id, Page } from './records/common'
import type { ProjectListRow, ProjectPlan, SubPlanProgress, WaitForMeRow } from './records/projects'
import { get, path, post, put } from './request'

export const getProjectTypeList = () => get<{ id: string; name: string }[]>('/target-plan/v1/projectTypeList')
export const getProjectDataList = (form: object) =>
  post<Page<ProjectListRow>>('/target-plan/v1/pageList', form)
export const getProjectStatusCount = (form: object) =>
  post<{ status: number; number: number }[]>('/target-plan/v1/totalGroupByStatus', form)
export const getWaitForMeProjectList = (form: object) =>
  post<Page<WaitForMeRow>>('/target-plan/v1/processPageList', form)
export const getWaitForMeProjectCount = () =>
  post<{ status: number; num: number }[]>('/target-plan/v1/processTipCount')

export const addProject = (project: object) => post('/target-plan/v1/addTargetPlan', project)
export const editProject = (project: object) => put('/target-plan/v1/updTargetPlan', project)
export const getProjectDetails = (planId: Id) =>
  get<ProjectPlan>(path('/target-plan/v1/getTargetPlanInfo', planId))
export const getTargetInfo = getProjectDetails
/** Returns a one-time address of a web page with the project's spreadsheet. */
export const getProjectSheet = (planId: Id) => get<string>(path('/target-plan/v1/getSheetPage', planId))
/** Passes (`status` 2), rejects (3) or cancels (5) a project. */
export const updataPrject = (change: { targetPlanId: Id; status: number; describe: string; round: number }) =>
  put('/target-plan/v1/updPlanStatus', change)
export const delProject = (planId: Id) => put(path('/target-plan/v1/delPlanById', planId))

export const getchildTargetInfo = (subPlanId: Id) =>
  get<SubPlanProgress[]>(path('/target-plan/v1/detailHisByDetailId', subPlanId))
export const projectScheduleAdd = (progress: object) => put('/target-plan/v1/updDetailStatus', progress)
