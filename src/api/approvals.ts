import type {
  ApprovalCounts,
  ApprovalSummary,
  ApprovalTemplate,
  NodeTemplate,
  TemplateField,
  TodoTemplate,
  WorkflowDetails,
} from './records/approvals'
import type { Id, Page } from './records/common'
import { del, get, path, post, put, request } from './request'

export const getExamTemplate = (filter?: object) =>
  post<ApprovalTemplate[]>('/workflow/template/v1/workflowTemplateCombo', filter)
/** The fields of a template's own form, by its `workflowTitleId`. */
export const getTemplateForm = (titleId: Id) =>
  get<{ workflowTemplateFields: TemplateField[] }>(path('/workflow/template/v1/getInfoTitleById', titleId))
/** The steps of a template with their approvers, in order. */
export const getTemplateFlow = (templateId: Id) =>
  get<{ workflowNodeTemplates: NodeTemplate[] }>(
    path('/workflow/template/v1/getInfoByTemplateIdOnAction', templateId),
  )
/** Returns the template of the to-do that the approver can create after passing a step, or null. */
export const getWorkflowTemplate = (nodeTemplateId: Id) =>
  get<TodoTemplate | null>(path('/workflow/template/v1/workflowAgencyjobByTemplateId', nodeTemplateId))
export const getExamineType = () => get<{ id: string; name: string }[]>('/audit/v1/getApplyTypeList')

/** Returns the approval's id. */
export const createWorkflow = (approval: object) => post<string>('/workflow/v1/addWorkflow', approval)
export const getExamineList = (query: object) => get<Page<ApprovalSummary>>('/workflow/v1/list', query)
export const getExamDetails = (query: { workflowId: Id }) =>
  get<WorkflowDetails>('/workflow/v1/getWorkflowByWorkflowId', query)
export const examStatusChange = (decision: object) => put('/workflow/v1/updWorkflowStaus', decision)
export const workflowFinish = (progress: object) =>
  put('/workflow/v1/updWorkflowCompletionProgress', progress)
export const workflowTotal = () => get<ApprovalCounts>('/workflow/v1/getWorkflowCount')
export const revocationWorkFlow = (workflowId: Id) =>
  request({ url: path('/workflow/v1/withdrawWorkflow', workflowId), writes: true })
export const workDelete = (workflowId: Id) => del(path('/workflow/v1/delWorkflow', workflowId))
