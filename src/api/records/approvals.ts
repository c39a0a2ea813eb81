/** What an approval can be started from: its form and the nodes that decide. */
export interface ApprovalTemplate {
  workflowTemplateId: string
  workflowTemplateName: string
  workflowTemplateFields?: Record<string, unknown>[]
  workflowNodeTemplates?: Record<string, unknown>[]
}

export interface Approval {
  workflowId: string
  status: number
}

export interface ApprovalType {
  id: string
  name: string
}
