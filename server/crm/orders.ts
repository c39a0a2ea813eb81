import type { CrmOrder, CrmOrderLine } from '../../src/api/records/crm'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/formatting/dates'
import { crmOrderActions, orderStatusChip } from '../../src/features/crm/orders/order'
import { totalQuantity, sumOfLines } from '../../src/features/crm/products/orderLines'
import { Refused, savedAlready } from '../http/responses'
import { currentAuditorIds, auditPeople } from '../audit'
import { Records, type Stored } from '../storage/records'
import { periodText } from '../texts'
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
import { contractsOf, type Contracts } from './contracts'
import { customersOf, type Customers } from './customers'
import { toOrderLines } from './orderLines'
import { registerCustomerRecords } from './customerRecords'
import type { OrderDraft, OrderForm, OrderSearch, PaymentPlan } from './orderRequests'
import { productsOf, type Products } from './products'

interface Lines {
  lines: CrmOrderLine[]
}

type Draft = Omit<OrderDraft, 'orderInfoId' | 'orderDetailList'> & Lines
/** Fields that orders and drafts share. */
type OrderContent = Omit<Draft, 'isStorageStatus'> & { isStorageStatus: 0 | 1 }

/** When payments are due, and who is reminded. */
type Plan = Omit<PaymentPlan, 'orderInfoId'> & { createId: string; createdAt: number }

export interface Order
  extends Audited, Lines, Omit<OrderForm, 'orderInfoId' | 'orderDetailList' | 'version'> {
  orderAmount: number
  /** The sum of the payments. */
  collected: number
  plan?: Plan
}

type Action = keyof ReturnType<typeof crmOrderActions>

export class Orders {
  readonly records
  readonly audits
  readonly find
  /** Only visible to their authors. */
  private readonly drafts

  constructor(
    private readonly services: Services,
    private readonly customers: Customers,
    private readonly contacts: Contacts,
    private readonly contracts: Contracts,
    private readonly products: Products,
  ) {
    const { db, access } = services
    this.records = new Records<Order>(db, 'order', {
      fields: [
        'customerId',
        'orderName',
        'startTime',
        'endTime',
        'contractId',
        'orderStatus',
        'auditStatus',
        'orderAmount',
        'signingTime',
      ],
      orders: [['customerId', {}]],
      omittedFields: ['annex'],
      people: ({ createId, keeper, audit }) => [
        ...responsiblePeople(createId, keeper),
        ...auditPeople(audit),
      ],
      searchTexts: ({ orderName, orderCode, customerId, orderAmount, remark }) => [
        orderName,
        orderCode,
        customers.nameOf(customerId),
        `${orderAmount} 元`,
        remark,
      ],
    })
    this.find = registerCustomerRecords(services, '订单', this.records, {
      change: this.canChange,
      dayField: 'signingTime',
      state: auditStatusSearch,
      show: ({ signingTime, startTime, endTime, auditStatus, orderStatus, createId, audit }) => ({
        facts: {
          签订日期: signingTime,
          时间: periodText(startTime, endTime),
          状态: orderStatusChip({ approvalStatus: auditStatus, orderStatus })!.label,
          负责人: [createId],
          待处理人: currentAuditorIds(audit),
        },
      }),
    })
    customers.addCount('orderNumber', this.records)
    inheritOpenRecords(services, '订单', this.records, { orderStatus: [1, 2] }, ({ createId }) => createId)
    contracts.addUsageCheck(contractId => this.records.count({ where: { contractId } }) > 0)
    this.audits = new Audits(services, 'order', this.records, ({ orderName, customerId }) => ({
      name: orderName,
      customerId,
    }))

    this.drafts = new Records<Draft>(db, 'order draft', {
      fields: ['customerId', 'orderName'],
      omittedFields: ['annex'],
    })
    const isOwn = ({ createId }: Stored<Draft>, { userId }: SessionUser) => createId === userId
    access.add('order draft', { find: id => this.drafts.get(id), read: isOwn, change: isOwn })
  }

  private canChange = (order: Stored<Order>, me: SessionUser) =>
    this.customers.canChangeRecord(me, order, order.createId)

  /** Returns the order if the user may perform the action now, or refuses. */
  findFor(me: SessionUser, id: string, action: Action) {
    const order = this.find(me, id)
    const shown = this.show(me, order)
    if (!shown.canChange) throw new Refused('只有订单创建人和客户跟进人可以操作')
    if (!crmOrderActions(shown)[action])
      throw new Refused(
        action === 'edit' && order.auditStatus > 1
          ? '订单已审核，不能修改'
          : '订单状态已有变化，请刷新后重试',
      )
    return order
  }

  private findDraft(me: SessionUser, id: string) {
    const draft = this.drafts.get(id)
    return draft?.createId === me.userId ? draft : undefined
  }

  list(me: SessionUser, { queryType, isStorageStatus, ...search }: OrderSearch) {
    const { customerId, orderName, startTime, endTime, ...page } = search
    const where = { customerId, orderName: { contains: orderName } }
    if (isStorageStatus) {
      const { list, total } = this.drafts.page(page, { ownerId: me.userId, where })
      return { list: list.map(this.showDraft), total }
    }
    const { list, total } = this.records.page(page, {
      ...this.audits.filterForTab(me, queryType),
      // Finds orders whose period overlaps with the searched one.
      where: {
        ...where,
        startTime: { to: endTime?.slice(0, 10) },
        endTime: { from: startTime?.slice(0, 10) },
      },
    })
    return { list: list.map(order => this.show(me, order)), total }
  }

  get(me: SessionUser, id: string) {
    const draft = this.findDraft(me, id)
    return draft ? this.showDraft(draft) : this.show(me, this.find(me, id))
  }

  private showContent({ id, createId, createdAt, lines, ...form }: Stored<OrderContent>) {
    return {
      ...form,
      orderInfoId: id,
      orderDetailVoList: lines,
      clinchNumber: totalQuantity(lines),
      pricingAmount: sumOfLines(lines, 'price'),
      orderAmount: sumOfLines(lines, 'unitPrice'),
      customerName: this.customers.nameOf(form.customerId),
      contractName: this.contracts.records.get(form.contractId)?.title ?? '',
      customerPersonnelName: this.contacts.nameOf(form.customerUserId),
      createBy: this.services.people.nameOf(createId),
      createTime: formatDate(createdAt),
    }
  }

  private showDraft = (draft: Stored<Draft>) => ({
    ...this.showContent(draft),
    // No order has version 0. So if the draft has become an order in the meantime, this form can't overwrite it.
    version: 0,
    canChange: true,
  })

  private show(me: SessionUser, stored: Stored<Order>) {
    const { audit, auditStatus, plan, collected, ...order } = stored
    return {
      ...this.showContent(order),
      orderStatus: order.orderStatus as CrmOrder['orderStatus'],
      approvalStatus: auditStatus,
      auditVoList: this.audits.show({ audit, auditStatus }),
      version: audit.round,
      orderCollectionPlanId: plan ? order.id : '',
      collectionAmount: collected,
      canChange: this.canChange(stored, me),
    }
  }

  /** Refuses customers of other companies, and contacts and contracts of other customers. */
  private checkCustomer(me: SessionUser, { customerId, customerUserId, contractId }: OrderDraft | OrderForm) {
    if (customerId) this.customers.find(me, customerId)
    if (customerUserId) this.contacts.check(customerId, customerUserId)
    if (contractId && this.contracts.records.get(contractId)?.customerId !== customerId)
      throw new Refused('请选择该客户的合同')
  }

  /** `resubmittedId`: the draft that an earlier submit of this form has created. */
  saveDraft(me: SessionUser, form: OrderDraft, resubmittedId = '') {
    this.checkCustomer(me, form)
    const { orderInfoId, orderDetailList, ...fields } = form
    const draft = this.findDraft(me, orderInfoId || resubmittedId)
    if (resubmittedId && !draft) throw savedAlready()
    if (orderInfoId && !draft) throw new Refused('该订单不存在或您无权查看')
    const content = {
      ...fields,
      lines: toOrderLines(this.products, me.companyId, orderDetailList, draft?.lines),
    }
    if (draft) return this.drafts.change(draft.id, content)!.id
    return this.drafts.insert(content, {
      companyId: me.companyId,
      ownerId: me.userId,
      createdAt: this.services.now(),
    }).id
  }

  save(me: SessionUser, form: OrderForm, resubmittedId = '') {
    this.checkCustomer(me, form)
    const { orderInfoId, orderDetailList, version, ...fields } = form
    const draft = this.findDraft(me, orderInfoId || resubmittedId)
    const previous = draft ? undefined : this.findToEdit(me, orderInfoId, resubmittedId)
    if (previous) this.audits.checkVersion(previous, version)
    const lines = toOrderLines(this.products, me.companyId, orderDetailList, (draft ?? previous)?.lines)
    const order = {
      ...fields,
      // Only payments change the status to "回款中" (2).
      orderStatus: fields.orderStatus === 2 ? 1 : fields.orderStatus,
      lines,
      orderAmount: sumOfLines(lines, 'unitPrice'),
    }
    const isCancelled = order.orderStatus === 4
    if (previous) {
      const { plan, collected } = previous
      // Plans can't be edited, so a plan for the whole amount changes with the order.
      const coversWholeAmount = plan?.collectionAmount === previous.orderAmount
      const newPlan = coversWholeAmount ? { ...plan, collectionAmount: order.orderAmount } : plan
      return this.audits.save(me, { ...order, collected, plan: newPlan }, previous, { isCancelled })
    }
    if (draft) this.drafts.remove(draft.id)
    // A draft that becomes an order keeps its id.
    return this.audits.save(me, { ...order, collected: 0 }, undefined, { id: draft?.id, isCancelled })
  }

  private findToEdit(me: SessionUser, orderInfoId: string, resubmittedId: string) {
    if (orderInfoId) return this.findFor(me, orderInfoId, 'edit')
    const order = this.audits.findResubmitted(resubmittedId)
    if (order?.plan) throw savedAlready()
    return order
  }

  decide(me: SessionUser, id: string, decision: Decision) {
    this.audits.decide(me, this.find(me, id), decision)
  }

  cancel(me: SessionUser, id: string) {
    const { audit } = this.findFor(me, id, 'cancel')
    // With the new version number, forms that were opened earlier can't reopen the order.
    this.records.change(id, { orderStatus: 4, audit: { ...audit, round: audit.round + 1 } })
  }

  finish(me: SessionUser, id: string) {
    this.records.change(this.findFor(me, id, 'finish').id, { orderStatus: 3 })
  }

  remove(me: SessionUser, id: string) {
    const draft = this.findDraft(me, id)
    if (draft) this.drafts.remove(draft.id)
    else this.records.remove(this.findFor(me, id, 'remove').id)
  }
}

/** Repairs orders of earlier versions: "回款中" without a payment, or cancelled while auditors are still asked. */
export function repairStuckOrders(services: Services) {
  const { records } = ordersOf(services)
  for (const { id, collected } of records.list({ where: { orderStatus: 2 } }))
    if (!collected) records.change(id, { orderStatus: 1 })
  for (const { id, audit, auditStatus } of records.list({ where: { orderStatus: 4 } }))
    if (auditStatus === 1) records.change(id, { audit: { ...audit, entries: [] } })
}

export const ordersOf = defineDomain(
  (services: Services) =>
    new Orders(
      services,
      customersOf(services),
      contactsOf(services),
      contractsOf(services),
      productsOf(services),
    ),
)
