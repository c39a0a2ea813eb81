import type { CrmAuditNode, CrmAuditStatus, CrmBadge } from '../../src/api/records/crm'
import type { SessionUser } from '../../src/api/records/session'
import { labelOf } from '../../src/app/formatting/values'
import { crmAuditStatusList } from '../../src/features/crm/rules'
import { Refused, savedAlready } from '../http/responses'
import {
  decide,
  auditorIdsToNotify,
  newRound,
  replaceAuditor,
  stateOf,
  type Audit,
  type AuditState,
} from '../audit'
import type { Base } from '../base'
import type { Chat } from '../chat/chat'
import { inherit } from '../leavers'
import type { People } from '../people'
import { Records, type Filter, type Involvement, type Stored } from '../storage/records'
import type { Services } from '../services'

/** What customers, contracts, quotations and orders have in common. */
export interface Audited {
  audit: Audit
  auditStatus: CrmAuditStatus
  /** Who goes on with it since its maker has left. Figures count it as the maker's. */
  keeper?: string
}

/** Who audits the records of a kind in a company, by their posts. Without an entry nobody does. */
export interface Auditors {
  kind: AuditKind
  auditors: string[]
  copies: string[]
}

export type AuditKind = 'customer' | 'contract' | 'quotation' | 'order'

/** The card that asks somebody. */
const requests = {
  customer: 'customerAudit',
  contract: 'contractAudit',
  quotation: 'quatationAudit',
  order: 'orderAudit',
} as const

const names = { customer: '客户', contract: '合同', quotation: '报价', order: '订单' }

const statusOf: Record<AuditState, CrmAuditStatus> = {
  none: 0,
  waiting: 1,
  underway: 2,
  passed: 3,
  rejected: 4,
}

/** What an auditor sends. */
export interface Decision {
  approvalNodes: string
  status: 3 | 4
  remark: string
}

/** For questions. */
export const auditStatusSearch = {
  field: 'auditStatus',
  nameOf: (status: CrmAuditStatus) => labelOf(crmAuditStatusList, status),
} as const

/** A sample whose auditors have decided. */
export function withDecisions({ audit }: Audited, decision: 'passed' | 'rejected', remark = ''): Audited {
  const last = audit.entries.reduce(
    (current, { auditor }) =>
      stateOf(current) === 'rejected'
        ? current
        : decide(current, auditor, { decision, remark, round: audit.round }),
    audit,
  )
  return { audit: last, auditStatus: statusOf[stateOf(last)] }
}

export const auditorRecords = ({ db }: Pick<Base, 'db'>) =>
  new Records<Auditors>(db, 'crm-auditors', { fields: ['kind'] })

/** Whose record it is, for lists and counts: `people` names them in this role. */
export const responsiblePeople = (...people: (string | undefined)[]): Involvement[] =>
  [...new Set(people)].flatMap(person => (person ? { person, role: 'responsible' } : []))

const keptBy = (person: string): Filter<Audited> => ({
  ownerId: undefined,
  people: { person, role: 'responsible' },
  any: [{ keeper: null }, { keeper: person }],
})

/** What is open of someone who leaves gets a keeper, and another one when the keeper leaves. */
export const inheritOpenRecords = <T extends Audited>(
  services: Services,
  name: string,
  records: Records<T>,
  open: Filter<T>['where'],
  responsibleFor: (record: Stored<T>) => string,
) =>
  inherit(services, name, records, {
    openRecords: leaver => ({ ...(keptBy(leaver) as Filter<T>), where: open }),
    responsibleId: record => record.keeper ?? responsibleFor(record),
    passOn: (record, keeper) => records.change(record, { keeper } as Partial<T>),
  })

interface Needs extends Base {
  people: People
  jobQueue: Services['jobQueue']
  chat: Pick<Chat, 'notify' | 'write'>
}

/** The audits of one kind of record, and its lists by what somebody has to do with it. */
export class Audits<T extends Audited> {
  private readonly table

  constructor(
    private readonly services: Needs,
    private readonly kind: AuditKind,
    private readonly records: Records<T>,
    /** What notices say of the record, and who is responsible for it beside its maker. */
    private readonly about: (record: Stored<T>) => {
      name: string
      customerId?: string
      responsible?: string
    },
    /** Follows when the last auditor has passed it, or one has rejected it. */
    private readonly decided = (record: Stored<T>) => this.tellOutcome(record),
  ) {
    const { people, jobQueue } = services
    this.table = auditorRecords(services)
    const handOver = `${kind} of leaving auditor`
    people.onLeave(leaver => {
      const waiting = records.ids({ people: { person: leaver, role: 'auditor', state: 'asked' } })
      jobQueue.enqueueAll(
        handOver,
        waiting.map(id => `${id} ${leaver}`),
      )
    })
    jobQueue.on(handOver, subject => {
      const [id, leaver] = subject.split(' ')
      const record = records.get(id)
      if (!record) return
      const { companyId, postName = '' } = people.user(leaver)!
      this.keep(record, replaceAuditor(record.audit, leaver, this.holderOf(companyId, postName)))
    })
  }

  /** Who has the post, or else whoever was above the last one who had it. */
  private holderOf(companyId: string, postName: string) {
    const { people } = this.services
    const holder = people.colleagueWithPost(companyId, postName)
    if (holder) return holder.userId
    const last = people.accounts.find({ companyId, where: { postName, visitor: false } })
    return last && people.successorIdOf(last.id)
  }

  /**
   * What a save of a record begins: all are asked anew, unless it needed no audit so far. Of one that rests nobody is,
   * but its state stays: they are asked when it goes on.
   */
  startAudit(companyId: string, former?: Audited, rests = false): Audited {
    const found =
      former?.auditStatus === 0 ? undefined : this.table.find({ companyId, where: { kind: this.kind } })
    const holders = (posts: string[] = []) => posts.flatMap(post => this.holderOf(companyId, post) ?? [])
    const audit = newRound(
      { rule: 'all', auditorIds: holders(found?.auditors), copies: holders(found?.copies) },
      former?.audit,
    )
    return { audit: rests ? { ...audit, entries: [] } : audit, auditStatus: statusOf[stateOf(audit)] }
  }

  /** What a form has added whose answer got lost, for its next text. Once an auditor has decided, it stays. */
  findResubmitted(id = '') {
    const record = this.records.get(id)
    if (id && (!record || record.auditStatus > 1)) throw savedAlready()
    return record
  }

  /** Refuses what would undo the change of somebody else. The form then shows that, beside what was written there. */
  checkVersion({ audit }: Stored<T>, version?: number) {
    if (version !== undefined && version !== audit.round)
      throw new Refused('内容已被他人修改，请核对后重新提交')
  }

  /** Keeps a new record, or what was changed in one, and has it audited. */
  save(
    { companyId, userId }: SessionUser,
    form: Omit<T, keyof Audited>,
    former?: Stored<T>,
    { id, rests }: { id?: string; rests?: boolean } = {},
  ) {
    const record = { ...form, ...this.startAudit(companyId, former, rests) } as T
    const createdAt = this.services.now()
    const kept = former
      ? this.records.change(former.id, record)!
      : this.records.insert(record, { companyId, ownerId: userId, createdAt }, id)
    this.ask(kept)
    return kept.id
  }

  /** Tells those whose turn it is now. */
  private ask(record: Stored<T>, former?: Audit) {
    const { people, chat } = this.services
    const { name, customerId } = this.about(record)
    const data = {
      remark: encodeURIComponent(name),
      createBy: encodeURIComponent(people.nameOf(record.createId)),
      customerId,
      recordId: record.id,
    }
    for (const to of auditorIdsToNotify(record.audit, former))
      chat.notify({ to, description: requests[this.kind], data })
  }

  private tellOutcome(record: Stored<T>) {
    const { name, responsible } = this.about(record)
    const reason = record.audit.entries.find(({ decision }) => decision === 'rejected')?.remark ?? ''
    const outcome = record.auditStatus === 3 ? '已审核通过' : `已被驳回${reason && `，原因：${reason}`}`
    for (const person of new Set([record.createId, responsible || record.createId]))
      this.services.chat.write(person, `您的${names[this.kind]}“${name}”${outcome}`)
  }

  private keep(record: Stored<T>, audit: Audit) {
    const fields: Audited = { audit, auditStatus: statusOf[stateOf(audit)] }
    const kept = this.records.change(record.id, fields as Partial<T>)!
    this.ask(kept, record.audit)
    if (kept.auditStatus !== record.auditStatus && kept.auditStatus >= 3) this.decided(kept)
    return kept
  }

  /** The answer is the record as it stands then. */
  decide(me: SessionUser, record: Stored<T>, { approvalNodes, status, remark }: Decision) {
    const decision = status === 3 ? 'passed' : 'rejected'
    return this.keep(
      record,
      decide(record.audit, me.userId, { decision, remark, round: Number(approvalNodes) }),
    )
  }

  /** Phones show the audit by it, and send `approvalNodes` back with a decision. */
  show = ({ audit }: Audited): CrmAuditNode[] =>
    audit.entries.map(({ auditor, decision, remark }) => ({
      approvalPersonId: auditor,
      approvalStatus: decision ? { passed: 3, rejected: 4 }[decision] : 1,
      approvalNodes: String(audit.round),
      remark,
    }))

  /** The records of a list by the number of its tab. */
  filterForTab({ userId, companyId }: SessionUser, queryType: number): Filter<T> {
    const auditor = { person: userId, role: 'auditor' }
    const scopes: Record<number, () => Filter<T>> = {
      1: () => ({ people: { person: userId, role: 'responsible' } }),
      2: () => ({ people: { ...auditor, state: 'asked' } }),
      3: () => ({ people: { ...auditor, state: ['passed', 'rejected'] } }),
      4: () => ({ people: { person: userId, role: 'copy' } }),
      5: () => ({ companyId }),
    }
    const scope = scopes[queryType]
    if (!scope) throw new Refused('提交的内容有误，请返回后重试')
    return scope()
  }

  /** How many there are in the first three of them, zeros too. */
  badges(me: SessionUser): CrmBadge[] {
    return [1, 2, 4].map((scope, index) => ({
      tipType: `${index + 1}`,
      tipCount: this.records.count(this.filterForTab(me, scope)),
    }))
  }
}
