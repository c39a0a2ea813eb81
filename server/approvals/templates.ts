import type {
  ApprovalTemplate,
  NodeTemplate,
  TemplateField,
  TodoTemplate,
} from '../../src/api/records/approvals'
import type { SessionUser } from '../../src/api/records/session'
import { Refused } from '../http/responses'
import type { Base } from '../base'
import type { People } from '../people'
import { Records, type Stored } from '../storage/records'

export interface Node {
  /** 2: superior of the requester, 3: colleague with the job title `postName`, 4: the requester, others: `approver`. */
  personType: number
  postName?: string
  /** The `userId`. */
  approver?: string
  /** Job titles of the people who get a copy. */
  copies?: string[]
  /** In minutes. */
  limitTime?: number
  /** Instructions for the approver, as HTML. */
  remark?: string
  /** Whether approvers have to add files. */
  isVoucher?: boolean
  /** The to-do that the approver creates after passing the step. */
  todo?: TodoTemplate
}

/** A kind of request, with its form and the steps of its approval. */
export interface Template extends Omit<ApprovalTemplate, 'workflowTemplateId' | 'workflowTitleId'> {
  fields: Omit<TemplateField, 'workflowTemplateFieldId'>[]
  nodes: Node[]
}

const missingTemplate = () => new Refused('该工作流模板已不存在')

export class Templates {
  readonly records
  private readonly people

  constructor({ db, people }: Pick<Base, 'db'> & { people: People }) {
    this.people = people
    this.records = new Records<Template>(db, 'approval-template', {
      fields: ['workflowTemplateName', 'workflowType'],
    })
  }

  list(companyId: string, { name, workflowType }: { name?: string; workflowType?: number }) {
    return this.records
      .list({
        companyId,
        where: { workflowTemplateName: { contains: name }, workflowType },
        isOldestFirst: true,
      })
      .map(template => this.show(template))
  }

  get(id: string, company: string) {
    const template = this.records.get(id)
    if (template?.companyId !== company) throw missingTemplate()
    return template
  }

  show = (template: Stored<Template>): ApprovalTemplate => ({
    workflowTemplateId: template.id,
    workflowTitleId: template.fields.length ? template.id : '',
    workflowTemplateName: template.workflowTemplateName,
    workflowType: template.workflowType,
    workflowSubtype: template.workflowSubtype,
    templateType: template.templateType,
  })

  fieldsOf = ({ id, fields }: Stored<Template>): TemplateField[] =>
    fields.map((field, index) => ({ workflowTemplateFieldId: `${id}-${index + 1}`, ...field }))

  /** Returns the nodes with the approvers for this requester. */
  flow(template: Stored<Template>, sponsor: SessionUser): NodeTemplate[] {
    return template.nodes.map((node, index) => {
      const approver = this.approverOf(node, sponsor)
      return {
        workflowNodeTemplateId: `${template.id}-${index + 1}`,
        approverName: approver.nickName,
        approverAvatar: approver.avatar,
        postName: node.postName ?? '',
        personType: node.personType,
        carbonMap: this.copiesOf(node, sponsor).map(({ userCode, nickName, avatar }) => ({
          userCode,
          name: nickName,
          avatar,
        })),
        remark: node.remark ?? '',
        limitTime: node.limitTime ?? '',
      }
    })
  }

  /**
   * Returns the approver of a node: by default the requester's superior or else the administrator, who may be the
   * requester.
   */
  approverOf(
    { personType, postName = '', approver = '' }: Pick<Node, 'personType' | 'postName' | 'approver'>,
    sponsor: SessionUser,
  ): SessionUser {
    const find = () => {
      if (personType === 2) return
      if (personType === 3) return this.people.colleagueWithPost(sponsor.companyId, postName)
      const person = personType === 4 ? sponsor : this.people.user(approver)
      return person && this.people.isActive(person.userCode) ? person : undefined
    }
    return find() ?? this.people.user(this.people.successorIdOf(sponsor.userId) ?? '') ?? sponsor
  }

  copiesOf = ({ copies = [] }: Node, { companyId }: SessionUser) =>
    copies.flatMap(post => this.people.colleagueWithPost(companyId, post) ?? [])

  todo(nodeId: string, company: string): TodoTemplate | null {
    const [id, number] = nodeId.split('-')
    return this.get(id, company).nodes[Number(number) - 1]?.todo ?? null
  }
}
