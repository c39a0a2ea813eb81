import type { CrmContract } from '../../../src/api/records/crm'
import type { SessionUser } from '../../../src/api/records/session'
import { Refused } from '../../answers'
import { auditPeople } from '../../audit'
import { Records, type Stored } from '../../records'
import { domain, type Services } from '../../services'
import { Audits, responsible, type Audited, type Decision } from '../audits'
import { customersOf } from '../customers'
import type { ContractForm, ContractSearch } from './requests'

export interface Contract extends Audited, Omit<ContractForm, 'contractId'> {}

/** The contracts with customers. All colleagues read them. Whoever asks is the first argument. */
export class Contracts {
  readonly records
  readonly audits
  private readonly customers
  private readonly uses: ((contractId: string) => boolean)[] = []

  constructor(private readonly services: Services) {
    const { db, access } = services
    this.customers = customersOf(services)
    this.records = new Records<Contract>(db, 'contract', {
      fields: ['title', 'contractType', 'dateSigned', 'customerId'],
      orders: [['customerId', {}]],
      people: ({ salesman, audit }) => [...responsible(salesman), ...auditPeople(audit)],
      texts: ({ title, contractCode, customerId, paymentMethod }) => [
        title,
        contractCode,
        this.customers.nameOf(customerId),
        paymentMethod,
      ],
    })
    this.audits = new Audits(
      services,
      'contract',
      this.records,
      ({ title, customerId }) => ({ name: title, customerId }),
      this.tellOutcome,
    )
    access.add('contract', {
      find: id => this.records.get(id),
      read: this.customers.isOpenTo,
      change: (contract, me) => this.canChange(me, contract),
    })
    this.customers.count('contractNumber', customerIds =>
      this.records.countBy('customerId', { where: { customerId: customerIds } }),
    )
  }

  /** Records that name a contract keep it from being deleted. */
  keepWhile(isUsed: (contractId: string) => boolean) {
    this.uses.push(isUsed)
  }

  private canChange = (me: SessionUser, contract: Stored<Contract>) =>
    this.customers.mayChange(me, contract, contract.salesman)

  find(me: SessionUser, id: string) {
    const contract = this.records.get(id)
    if (!contract || !this.customers.isOpenTo(contract, me)) throw new Refused('该合同不存在或您无权查看')
    return contract
  }

  /** The contract, if the caller may change it. */
  private own(me: SessionUser, id: string) {
    const contract = this.find(me, id)
    if (!this.canChange(me, contract)) throw new Refused('您不能修改该合同')
    return contract
  }

  list(me: SessionUser, search: ContractSearch) {
    const { queryType, title, contractType, customerId, signedStartTime, signedEndTime, ...page } = search
    const { list, total } = this.records.page(page, {
      ...this.audits.inScope(me, queryType),
      where: {
        title: { contains: title },
        contractType,
        customerId,
        dateSigned: { from: signedStartTime, to: signedEndTime },
      },
    })
    return {
      list: list.map(contract => {
        const { ourSignatoryName, signatoryName, signedOtherPartyName, ...shown } = this.show(me, contract)
        return {
          ...shown,
          ourSignatory: ourSignatoryName,
          signedOtherParty: signatoryName || signedOtherPartyName,
        }
      }),
      total,
    }
  }

  /** Those of a customer by name, for choosing one. */
  names = ({ companyId }: SessionUser, customerId: string) =>
    this.records
      .brief(['title'], { company: companyId, where: { customerId } })
      .map(({ id, title }) => ({ contractId: id, title }))

  get = (me: SessionUser, id: string) => this.show(me, this.find(me, id))

  private show(me: SessionUser, contract: Stored<Contract>): CrmContract {
    const { id, audit, auditStatus, ...form } = contract
    const nameOf = (userId: string) => this.services.people.accounts.get(userId)?.nickName ?? ''
    return {
      ...form,
      contractId: id,
      customerName: this.customers.nameOf(form.customerId),
      salesmanName: nameOf(form.salesman),
      ourSignatoryName: nameOf(form.ourSignatory),
      contactsName: '',
      signatoryName: '',
      signedOtherPartyName: form.signedOtherParty,
      status: auditStatus,
      auditVoList: this.audits.show({ audit, auditStatus }),
      canChange: this.canChange(me, contract),
    }
  }

  save(me: SessionUser, { contractId, ...form }: ContractForm) {
    const former = contractId ? this.own(me, contractId) : undefined
    if (former && former.auditStatus > 1) throw new Refused('审核已开始，合同不能修改')
    this.customers.find(me, form.customerId)
    const { people, now } = this.services
    for (const field of ['salesman', 'ourSignatory'] as const)
      // Who has left since stays on the contract.
      if (form[field] !== former?.[field] && !people.isColleague(form[field], me.companyId))
        throw new Refused('请选择用户', undefined, field)

    const contract = { ...form, ...this.audits.begin(me.companyId, former) }
    const kept = former
      ? this.records.change(former.id, contract)!
      : this.records.insert(contract, { company: me.companyId, owner: me.userId, at: now() })
    this.audits.ask(kept)
    return kept.id
  }

  decide(me: SessionUser, id: string, decision: Decision) {
    this.audits.decide(me, this.find(me, id), decision)
  }

  /** Its creator and its salesman hear whether it was passed. */
  private tellOutcome = ({ id, title, createId, salesman, audit, auditStatus }: Stored<Contract>) => {
    const { people, chat } = this.services
    const isPassed = auditStatus === 3
    const rejectMsg = audit.entries.find(({ decision }) => decision === 'rejected')?.remark
    for (const { userCode } of people.users([createId, salesman]))
      chat.notify({
        to: userCode,
        description: 'contractAudit',
        data: JSON.stringify({ title, status: isPassed ? 2 : 3, rejectMsg, contractId: id }),
        text: `【${title}】合同${isPassed ? '已通过' : '已驳回'}，待你查看！`,
      })
  }

  remove(me: SessionUser, id: string) {
    if (this.own(me, id).auditStatus !== 0) throw new Refused('只能删除无需审核的合同')
    if (this.uses.some(isUsed => isUsed(id))) throw new Refused('已有订单关联该合同，不能删除')
    this.records.remove(id)
  }
}

export const contractsOf = domain((services: Services) => new Contracts(services))
