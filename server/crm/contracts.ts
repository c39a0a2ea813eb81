import { z } from 'zod'
import type { CrmContract } from '../../src/api/records/crm'
import type { SessionUser } from '../../src/api/records/session'
import { roundToCents } from '../../src/app/formatting/money'
import { listQuery, Refused } from '../http/responses'
import { currentAuditorIds, auditPeople } from '../audit'
import { day, files, requiredText, id, idOrNone, moment } from '../http/fields'
import { Records, type Stored } from '../storage/records'
import { defineDomain, type Services } from '../services'
import {
  Audits,
  auditStatusSearch,
  inheritOpenRecords,
  responsiblePeople,
  type Audited,
  type Decision,
} from './audits'
import { contactsOf, type Contacts } from './contacts'
import { customersOf, type Customers } from './customers'
import { registerCustomerRecords } from './customerRecords'
import { decision, version } from './commonFields'

export const contractForm = z.object({
  contractId: idOrNone,
  title: requiredText(100),
  contractCode: requiredText(50),
  salesman: id,
  customerId: id,
  contactsId: id,
  /** "1": on paper, "2": signed electronically. */
  contractType: z.literal(['1', '2']),
  appendix: files.refine(Boolean, '请上传合同附件'),
  /** The id of one of the customer's contacts, or a typed name. */
  signedOtherParty: requiredText(100),
  ourSignatory: id,
  contactInfoSignatory: requiredText(200),
  dateSigned: day,
  paymentMethod: requiredText(200),
  paymentDate: day,
  amount: z.coerce.number().min(0).max(1e12).transform(roundToCents),
  version,
})
type ContractForm = z.output<typeof contractForm>
export interface Contract extends Audited, Omit<ContractForm, 'contractId' | 'version'> {}

const dayOf = moment.transform(time => time.slice(0, 10)).optional()
export const contractSearch = listQuery({
  queryType: z.coerce.number().default(5),
  customerId: id.optional(),
  title: z.string().max(100).optional(),
  contractType: z.string().max(1).optional(),
  signedStartTime: dayOf,
  signedEndTime: dayOf,
})
type ContractSearch = z.output<typeof contractSearch>

export const contractDecision = decision.extend({ contractId: id })

/** Contracts with customers. All colleagues may read them. */
export class Contracts {
  readonly records
  readonly audits
  private readonly find
  private readonly usageChecks: ((contractId: string) => boolean)[] = []

  constructor(
    private readonly services: Services,
    private readonly customers: Customers,
    private readonly contacts: Contacts,
  ) {
    this.records = new Records<Contract>(services.db, 'contract', {
      fields: ['title', 'contractType', 'dateSigned', 'customerId', 'auditStatus', 'salesman'],
      orders: [['customerId', {}]],
      omittedFields: ['appendix'],
      people: ({ salesman, keeper, audit }) => [
        ...responsiblePeople(salesman, keeper),
        ...auditPeople(audit),
      ],
      searchTexts: ({ title, contractCode, customerId, amount, dateSigned, paymentMethod }) => [
        title,
        contractCode,
        customers.nameOf(customerId),
        `${amount} 元`,
        dateSigned,
        paymentMethod,
      ],
    })
    const describe = ({ title, customerId }: Contract) => ({ name: title, customerId })
    this.audits = new Audits(services, 'contract', this.records, describe, this.notifyOutcome)
    this.find = registerCustomerRecords(services, '合同', this.records, {
      change: this.canChange,
      dayField: 'dateSigned',
      state: auditStatusSearch,
      show: ({ salesman, audit }) => ({ facts: { 业务员: [salesman], 待处理人: currentAuditorIds(audit) } }),
    })
    customers.addCount('contractNumber', this.records)
    inheritOpenRecords(services, '合同', this.records, { auditStatus: [1, 2] }, ({ salesman }) => salesman)
  }

  /** Contracts can't be deleted while one of these checks returns true. */
  addUsageCheck(isUsed: (contractId: string) => boolean) {
    this.usageChecks.push(isUsed)
  }

  private canChange = (contract: Stored<Contract>, me: SessionUser) =>
    this.customers.canChangeRecord(me, contract, contract.salesman)

  private findToChange(me: SessionUser, id: string) {
    const contract = this.find(me, id)
    if (!this.canChange(contract, me)) throw new Refused('您不能修改该合同')
    return contract
  }

  list(me: SessionUser, search: ContractSearch) {
    const { queryType, title, contractType, customerId, signedStartTime, signedEndTime, ...page } = search
    const { list, total } = this.records.page(page, {
      ...this.audits.filterForTab(me, queryType),
      where: {
        title: { contains: title },
        contractType,
        customerId,
        dateSigned: { from: signedStartTime, to: signedEndTime },
      },
    })
    return {
      list: list.map(record => {
        const contract = this.show(me, record)
        return {
          ...contract,
          ourSignatory: contract.ourSignatoryName,
          signedOtherParty: contract.signatoryName || contract.signedOtherPartyName,
        }
      }),
      total,
    }
  }

  names = ({ companyId }: SessionUser, customerId: string) =>
    this.records
      .pluck(['title'], { companyId, where: { customerId } })
      .map(({ id, title }) => ({ contractId: id, title }))

  get = (me: SessionUser, id: string) => this.show(me, this.find(me, id))

  private show(me: SessionUser, contract: Stored<Contract>): CrmContract {
    const { id, audit, auditStatus, ...form } = contract
    const { contactsId, customerId, ourSignatory, salesman, signedOtherParty } = form
    const { nameOf } = this.services.people
    const signatoryName = this.contacts.nameOf(signedOtherParty)
    return {
      ...form,
      contractId: id,
      customerName: this.customers.nameOf(customerId),
      contactsName: this.contacts.nameOf(contactsId),
      salesmanName: nameOf(salesman),
      ourSignatoryName: nameOf(ourSignatory),
      signatoryName,
      signedOtherPartyName: signatoryName ? '' : signedOtherParty,
      status: auditStatus,
      auditVoList: this.audits.show({ audit, auditStatus }),
      version: audit.round,
      canChange: this.canChange(contract, me),
    }
  }

  /** `resubmittedId`: the contract that an earlier submit of this form has created. */
  save(me: SessionUser, { contractId, version, ...form }: ContractForm, resubmittedId?: string) {
    const previous = contractId
      ? this.findToChange(me, contractId)
      : this.audits.findResubmitted(resubmittedId)
    if (previous && previous.auditStatus > 1) throw new Refused('审核已开始，合同不能修改')
    if (previous) this.audits.checkVersion(previous, version)
    const { id: customerId } = this.customers.find(
      me,
      contractId && previous ? previous.customerId : form.customerId,
    )
    this.contacts.check(customerId, form.contactsId)
    if (this.contacts.nameOf(form.signedOtherParty)) this.contacts.check(customerId, form.signedOtherParty)
    this.customers.checkColleague(me, form.salesman, previous?.salesman)
    this.customers.checkColleague(me, form.ourSignatory, previous?.ourSignatory)
    return this.audits.save(me, { ...form, customerId }, previous)
  }

  decide(me: SessionUser, id: string, decision: Decision) {
    this.audits.decide(me, this.find(me, id), decision)
  }

  private notifyOutcome = (contract: Stored<Contract>) => {
    const { id, title, createId, salesman, keeper, audit, auditStatus } = contract
    const isPassed = auditStatus === 3
    const rejectMsg = audit.entries.find(({ decision }) => decision === 'rejected')?.remark
    const data = { title, status: isPassed ? 2 : 3, rejectMsg, contractId: id }
    for (const to of new Set([createId, salesman, keeper ?? createId]))
      this.services.chat.notify({ to, description: 'contractAudit', data })
  }

  remove(me: SessionUser, id: string) {
    if (this.findToChange(me, id).auditStatus !== 0) throw new Refused('只能删除无需审核的合同')
    if (this.usageChecks.some(isUsed => isUsed(id))) throw new Refused('已有订单关联该合同，不能删除')
    this.records.remove(id)
  }
}

export const contractsOf = defineDomain(
  (services: Services) => new Contracts(services, customersOf(services), contactsOf(services)),
)
