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

/** Fields that customers, contracts, quotations and orders share. */
export interface Audited {
  audit: Audit
  auditStatus: CrmAuditStatus
  /**
   * The successor, if the responsible person left while the contract, quotation or order was open. Statistics still
   * count it for the leaver.
   */
  keeper?: string
}

/**
 * Job titles whose holders audit a kind of record in a company, or get a copy of it. Kinds without an entry need no
 * audit.
 */
export interface Auditors {
  kind: AuditKind
  auditors: string[]
  copies: string[]
}

export type AuditKind = 'customer' | 'contract' | 'quotation' | 'order'

/** Chat cards that ask auditors for a decision. */
const requestCards = {
  customer: 'customerAudit',
  contract: 'contractAudit',
  quotation: 'quatationAudit',
  order: 'orderAudit',
} as const

const labels = { customer: '客户', contract: '合同', quotation: '报价', order: '订单' }

const statusOf: Record<AuditState, CrmAuditStatus> = {
  none: 0,
  waiting: 1,
  underway: 2,
  passed: 3,
  rejected: 4,
}

export interface Decision {
  approvalNodes: string
  status: 3 | 4
  remark: string
}

/** Lets questions to the AI helpers filter by audit status. */
export const auditStatusSearch = {
  field: 'auditStatus',
  nameOf: (status: CrmAuditStatus) => labelOf(crmAuditStatusList, status),
} as const

/** Returns the audit of a sample record as if its auditors had decided. */
export function withDecisions({ audit }: Audited, decision: 'passed' | 'rejected', remark = ''): Audited {
  const decidedAudit = audit.entries.reduce(
    (current, { auditor }) =>
      stateOf(current) === 'rejected'
        ? current
        : decide(current, auditor, { decision, remark, round: audit.round }),
    audit,
  )
  return { audit: decidedAudit, auditStatus: statusOf[stateOf(decidedAudit)] }
}

export const auditorRecords = ({ db }: Pick<Base, 'db'>) =>
  new Records<Auditors>(db, 'crm-auditors', { fields: ['kind'] })

/** Returns the responsible people for the `people` index, by which lists and counts find records. */
export const responsiblePeople = (...people: (string | undefined)[]): Involvement[] =>
  [...new Set(people)].flatMap(person => (person ? { person, role: 'responsible' } : []))

const responsibleFilter = (person: string): Filter<Audited> => ({
  ownerId: undefined,
  people: { person, role: 'responsible' },
  any: [{ keeper: null }, { keeper: person }],
})

/** Passes open records of leavers on to their successor (`keeper`), and on again when that person leaves. */
export const inheritOpenRecords = <T extends Audited>(
  services: Services,
  name: string,
  records: Records<T>,
  openWhere: Filter<T>['where'],
  responsibleIdOf: (record: Stored<T>) => string,
) =>
  inherit(services, name, records, {
    openRecords: leaverId => ({ ...(responsibleFilter(leaverId) as Filter<T>), where: openWhere }),
    responsibleId: record => record.keeper ?? responsibleIdOf(record),
    passOn: (record, keeper) => records.change(record, { keeper } as Partial<T>),
  })

interface AuditServices extends Base {
  people: People
  jobQueue: Services['jobQueue']
  chat: Pick<Chat, 'notify' | 'write'>
}

/** Audits of one kind of record, and filters for the tabs of its lists. */
export class Audits<T extends Audited> {
  private readonly auditorSettings

  constructor(
    private readonly services: AuditServices,
    private readonly kind: AuditKind,
    private readonly records: Records<T>,
    /** Data for notices. The record's creator, `responsibleId` and `keeper` are told the audit's outcome. */
    private readonly describe: (record: Stored<T>) => {
      name: string
      customerId?: string
      responsibleId?: string
    },
    /** Called when all auditors have passed a record, or one has rejected it. */
    private readonly onDecided = (record: Stored<T>) => this.notifyOutcome(record),
  ) {
    const { people, jobQueue } = services
    this.auditorSettings = auditorRecords(services)
    const reassignJob = `${kind} of leaving auditor`
    people.onLeave(leaverId => {
      const waitingIds = records.ids({ people: { person: leaverId, role: 'auditor', state: 'asked' } })
      jobQueue.enqueueAll(
        reassignJob,
        waitingIds.map(id => `${id} ${leaverId}`),
      )
    })
    jobQueue.on(reassignJob, subject => {
      const [id, leaverId] = subject.split(' ')
      const record = records.get(id)
      if (!record) return
      const { companyId, postName = '' } = people.user(leaverId)!
      this.saveAudit(record, replaceAuditor(record.audit, leaverId, this.holderIdOf(companyId, postName)))
    })
  }

  /** Returns the id of the colleague with this job title. If there is none, that of a former holder's successor. */
  private holderIdOf(companyId: string, postName: string) {
    const { people } = this.services
    const holder = people.colleagueWithPost(companyId, postName)
    if (holder) return holder.userId
    const lastHolder = people.accounts.find({ companyId, where: { postName, visitor: false } })
    return lastHolder && people.successorIdOf(lastHolder.id)
  }

  /**
   * Returns the audit after a save: all auditors decide again, unless the record needed no audit before. Cancelled
   * records get the status of a new audit, but nobody is asked until they are reopened.
   */
  startAudit(companyId: string, previous?: Audited, isCancelled = false): Audited {
    const setting =
      previous?.auditStatus === 0
        ? undefined
        : this.auditorSettings.find({ companyId, where: { kind: this.kind } })
    const holderIdsOf = (posts: string[] = []) =>
      posts.flatMap(post => this.holderIdOf(companyId, post) ?? [])
    const audit = newRound(
      { rule: 'all', auditorIds: holderIdsOf(setting?.auditors), copies: holderIdsOf(setting?.copies) },
      previous?.audit,
    )
    return { audit: isCancelled ? { ...audit, entries: [] } : audit, auditStatus: statusOf[stateOf(audit)] }
  }

  /** Returns the record that an earlier submit created. Refuses if it is gone or an auditor has decided. */
  findResubmitted(id = '') {
    const record = this.records.get(id)
    if (id && (!record || record.auditStatus > 1)) throw savedAlready()
    return record
  }

  /** Refuses to overwrite changes of other users. The form merges them when it is submitted again. */
  checkVersion({ audit }: Stored<T>, version?: number) {
    if (version !== undefined && version !== audit.round)
      throw new Refused('内容已被他人修改，请核对后重新提交')
  }

  save(
    { companyId, userId }: SessionUser,
    form: Omit<T, keyof Audited>,
    previous?: Stored<T>,
    { id, isCancelled }: { id?: string; isCancelled?: boolean } = {},
  ) {
    const record = { ...form, ...this.startAudit(companyId, previous, isCancelled) } as T
    const createdAt = this.services.now()
    const saved = previous
      ? this.records.change(previous.id, record)!
      : this.records.insert(record, { companyId, ownerId: userId, createdAt }, id)
    this.notifyAuditors(saved)
    return saved.id
  }

  private notifyAuditors(record: Stored<T>, previous?: Audit) {
    const { people, chat } = this.services
    const { name, customerId } = this.describe(record)
    const data = {
      remark: encodeURIComponent(name),
      createBy: encodeURIComponent(people.nameOf(record.createId)),
      customerId,
      recordId: record.id,
    }
    for (const to of auditorIdsToNotify(record.audit, previous))
      chat.notify({ to, description: requestCards[this.kind], data })
  }

  private notifyOutcome(record: Stored<T>) {
    const { name, responsibleId } = this.describe(record)
    const reason = record.audit.entries.find(({ decision }) => decision === 'rejected')?.remark ?? ''
    const outcome = record.auditStatus === 3 ? '已审核通过' : `已被驳回${reason && `，原因：${reason}`}`
    const { createId, keeper } = record
    for (const person of new Set([createId, responsibleId || createId, keeper ?? createId]))
      this.services.chat.write(person, `您的${labels[this.kind]}“${name}”${outcome}`)
  }

  private saveAudit(record: Stored<T>, audit: Audit) {
    const fields: Audited = { audit, auditStatus: statusOf[stateOf(audit)] }
    const saved = this.records.change(record.id, fields as Partial<T>)!
    this.notifyAuditors(saved, record.audit)
    if (saved.auditStatus !== record.auditStatus && saved.auditStatus >= 3) this.onDecided(saved)
    return saved
  }

  decide(me: SessionUser, record: Stored<T>, { approvalNodes, status, remark }: Decision) {
    const decision = status === 3 ? 'passed' : 'rejected'
    return this.saveAudit(
      record,
      decide(record.audit, me.userId, { decision, remark, round: Number(approvalNodes) }),
    )
  }

  /** `approvalNodes` is the record's version number, which phones send back with a decision. */
  show = ({ audit }: Audited): CrmAuditNode[] =>
    audit.entries.map(({ auditor, decision, remark }) => ({
      approvalPersonId: auditor,
      approvalStatus: decision ? { passed: 3, rejected: 4 }[decision] : 1,
      approvalNodes: String(audit.round),
      remark,
    }))

  /** `queryType` is the number of the tab. */
  filterForTab({ userId, companyId }: SessionUser, queryType: number): Filter<T> {
    const auditor = { person: userId, role: 'auditor' }
    const filters: Record<number, () => Filter<T>> = {
      1: () => ({ people: { person: userId, role: 'responsible' } }),
      2: () => ({ people: { ...auditor, state: 'asked' } }),
      3: () => ({ people: { ...auditor, state: ['passed', 'rejected'] } }),
      4: () => ({ people: { person: userId, role: 'copy' } }),
      5: () => ({ companyId }),
    }
    const toFilter = filters[queryType]
    if (!toFilter) throw new Refused('提交的内容有误，请返回后重试')
    return toFilter()
  }

  /** Returns totals for three of the tabs, also if they are 0. */
  badges(me: SessionUser): CrmBadge[] {
    return [1, 2, 4].map((queryType, index) => ({
      tipType: `${index + 1}`,
      tipCount: this.records.count(this.filterForTab(me, queryType)),
    }))
  }
}
