import { z } from 'zod'
import type { CrmOrderLine, CrmQuotation } from '../../src/api/records/crm'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/formatting/dates'
import { quotationTotals } from '../../src/features/crm/quotations/quotation'
import { listQuery, Refused } from '../http/responses'
import { currentAuditorIds, auditPeople } from '../audit'
import { requiredText, id, idOrNone, text } from '../http/fields'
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
import { customersOf, type Customers } from './customers'
import { orderLinesForm, toOrderLines } from './orderLines'
import { registerCustomerRecords } from './customerRecords'
import { productsOf, type Products } from './products'
import { decision, version } from './commonFields'

export const quotationForm = z.object({
  quotationId: idOrNone,
  quotationName: requiredText(100),
  customerId: id,
  bidder: id,
  details: orderLinesForm,
  remark: text(5000),
  version,
})
type QuotationForm = z.output<typeof quotationForm>
interface Quotation extends Audited, Omit<QuotationForm, 'quotationId' | 'details' | 'version'> {
  details: CrmOrderLine[]
}

export const quotationSearch = listQuery({
  queryType: z.coerce.number().default(5),
  customerId: id.optional(),
  quotationName: z.string().max(100).optional(),
})
type QuotationSearch = z.output<typeof quotationSearch>

export const quotationDecision = decision.extend({ quotationId: id })

/** Quotations for customers. All colleagues may read them. */
export class Quotations {
  readonly records
  readonly audits
  private readonly find

  constructor(
    private readonly services: Services,
    private readonly customers: Customers,
    private readonly products: Products,
  ) {
    this.records = new Records<Quotation>(services.db, 'quotation', {
      fields: ['quotationName', 'customerId', 'auditStatus', 'bidder'],
      orders: [['customerId', {}]],
      people: ({ bidder, keeper, audit }) => [...responsiblePeople(bidder, keeper), ...auditPeople(audit)],
      searchTexts: ({ quotationName, customerId, details, remark }) => [
        quotationName,
        customers.nameOf(customerId),
        ...details.map(
          ({ productName, packageName, number, unitPrice }) =>
            `${productName} ${packageName} ${number} x ${unitPrice} 元`,
        ),
        remark,
      ],
      shortenedFields: ['remark'],
    })
    this.audits = new Audits(
      services,
      'quotation',
      this.records,
      ({ quotationName, customerId, bidder }) => ({
        name: quotationName,
        customerId,
        responsibleId: bidder,
      }),
    )
    this.find = registerCustomerRecords(services, '报价', this.records, {
      change: this.canChange,
      state: auditStatusSearch,
      show: ({ bidder, audit }) => ({ facts: { 报价人: [bidder], 待处理人: currentAuditorIds(audit) } }),
    })
    customers.addCount('quotationNumber', this.records)
    inheritOpenRecords(services, '报价', this.records, { auditStatus: [1, 2] }, ({ bidder }) => bidder)
  }

  private canChange = (quotation: Stored<Quotation>, me: SessionUser) =>
    this.customers.canChangeRecord(me, quotation, quotation.bidder)

  private findToChange(me: SessionUser, id: string) {
    const quotation = this.find(me, id)
    if (!this.canChange(quotation, me)) throw new Refused('您不能修改该报价')
    if (quotation.auditStatus > 1) throw new Refused('审核已开始，报价不能修改')
    return quotation
  }

  list(me: SessionUser, { queryType, customerId, quotationName, ...page }: QuotationSearch) {
    const { list, total } = this.records.page(page, {
      ...this.audits.filterForTab(me, queryType),
      where: { quotationName: { contains: quotationName }, customerId },
    })
    return { list: list.map(quotation => this.show(me, quotation)), total }
  }

  get = (me: SessionUser, id: string) => this.show(me, this.find(me, id))

  private show(me: SessionUser, quotation: Stored<Quotation>): CrmQuotation {
    const { id, audit, auditStatus, createId, createdAt, ...form } = quotation
    const { nameOf } = this.services.people
    return {
      ...form,
      ...quotationTotals(form.details),
      quotationId: id,
      customerName: this.customers.nameOf(form.customerId),
      bidderName: nameOf(form.bidder),
      timeQuotes: formatDate(createdAt),
      createBy: nameOf(createId),
      status: auditStatus,
      auditVoList: this.audits.show({ audit, auditStatus }),
      version: audit.round,
      canChange: this.canChange(quotation, me),
    }
  }

  /** `resubmittedId`: the quotation that an earlier submit of this form has created. */
  save(me: SessionUser, { quotationId, version, ...form }: QuotationForm, resubmittedId?: string) {
    const previous = quotationId
      ? this.findToChange(me, quotationId)
      : this.audits.findResubmitted(resubmittedId)
    if (previous) this.audits.checkVersion(previous, version)
    this.customers.find(me, form.customerId)
    this.customers.checkColleague(me, form.bidder, previous?.bidder)
    const details = toOrderLines(this.products, me.companyId, form.details, previous?.details)
    return this.audits.save(me, { ...form, details }, previous)
  }

  decide(me: SessionUser, id: string, decision: Decision) {
    this.audits.decide(me, this.find(me, id), decision)
  }

  remove(me: SessionUser, id: string) {
    this.records.remove(this.findToChange(me, id).id)
  }
}

export const quotationsOf = defineDomain(
  (services: Services) => new Quotations(services, customersOf(services), productsOf(services)),
)
