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
  /** 2 the head of the sponsor's department, 3 who holds a post, 4 the sponsor, else the named person. */
  personType: number
  postName?: string
  /** The `userId` of the named person. */
  approver?: string
  /** Who holds these posts gets a copy. */
  copies?: string[]
  /** Minutes. */
  limitTime?: number
  /** What is to be done, HTML. */
  remark?: string
  /** Passing needs files. */
  isVoucher?: boolean
  /** Passing brings a to-do. */
  todo?: TodoTemplate
}

/** What a company's people can ask for. */
export interface Template extends Omit<ApprovalTemplate, 'workflowTemplateId' | 'workflowTitleId'> {
  fields: Omit<TemplateField, 'workflowTemplateFieldId'>[]
  nodes: Node[]
}

const gone = () => new Refused('该工作流模板已不存在')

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
    if (template?.companyId !== company) throw gone()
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

  /** Who decides, one after the other, when this person asks. */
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

  /** There is always someone: the next one up stands in, or else the administrator, who decides alone. */
  approverOf(
    { personType, postName = '', approver = '' }: Pick<Node, 'personType' | 'postName' | 'approver'>,
    sponsor: SessionUser,
  ): SessionUser {
    const find = () => {
      if (personType === 2) return
      if (personType === 3) return this.people.colleagueWithPost(sponsor.companyId, postName)
      const named = personType === 4 ? sponsor : this.people.user(approver)
      return named && this.people.isActive(named.userCode) ? named : undefined
    }
    return find() ?? this.people.user(this.people.successorIdOf(sponsor.userId) ?? '') ?? sponsor
  }

  copiesOf = ({ copies = [] }: Node, { companyId }: SessionUser) =>
    copies.flatMap(post => this.people.colleagueWithPost(companyId, post) ?? [])

  /** The to-do that follows a node; null when none does. */
  todo(nodeId: string, company: string): TodoTemplate | null {
    const [id, number] = nodeId.split('-')
    return this.get(id, company).nodes[Number(number) - 1]?.todo ?? null
  }
}
