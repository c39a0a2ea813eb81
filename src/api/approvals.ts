import type { Approval, ApprovalTemplate, ApprovalType } from './records/approvals'
import type { Id, Page } from './records/common'
import { del, get, path, post, put } from './request'

export const getExamTemplate = (filter?: object) =>
  post<ApprovalTemplate[]>('/workflow/template/v1/workflowTemplateCombo', filter)
/** The template with the fields of its form. */
export const getTemplateForm = (templateId: Id) =>
  get<ApprovalTemplate>(path('/workflow/template/v1/getInfoTitleById', templateId))
/** The template with the nodes that decide one after the other. */
export const getTemplateFlow = (templateId: Id) =>
  get<ApprovalTemplate>(path('/workflow/template/v1/getInfoByTemplateIdOnAction', templateId))
/** The to-do that comes with a node. */
export const getWorkflowTemplate = (nodeTemplateId: Id) =>
  get<Record<string, unknown>>(path('/workflow/template/v1/workflowAgencyjobByTemplateId', nodeTemplateId))
export const getExamineType = () => get<ApprovalType[]>('/audit/v1/getApplyTypeList')

/** The answer is the approval's id. */
export const createWorkflow = (approval: object) => post<string>('/workflow/v1/addWorkflow', approval)
export const getExamineList = (query: object) => get<Page<Approval>>('/workflow/v1/list', query)
export const getExamDetails = (query: { workflowId: Id }) =>
  get<Approval>('/workflow/v1/getWorkflowByWorkflowId', query)
/** The current approver passes or rejects. */
export const examStatusChange = (decision: object) => put('/workflow/v1/updWorkflowStaus', decision)
export const workflowFinish = (progress: object) =>
  put('/workflow/v1/updWorkflowCompletionProgress', progress)
export const workflowTotal = () => get<{ count: { me: number } }>('/workflow/v1/getWorkflowCount')
export const revocationWorkFlow = (workflowId: Id) => get(path('/workflow/v1/withdrawWorkflow', workflowId))
export const workDelete = (workflowId: Id) => del(path('/workflow/v1/delWorkflow', workflowId))
