import type { CrmPaymentPlan } from '../../src/api/records/crm'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate, timeToDate } from '../../src/app/formatting/dates'
import { moneyText, sumOfMoney } from '../../src/app/formatting/money'
import { Refused, savedAlready } from '../http/responses'
import { Records } from '../storage/records'
import { defineDomain, type Services } from '../services'
import type { Payment, PaymentPlan } from './orderRequests'
import { ordersOf, type Orders } from './orders'

/** A payment for an order. It has the same owner as the order, so that statistics count both for one person. */
interface OrderPayment extends Omit<Payment, 'orderCollectionPlanId'> {
  orderId: string
  customerId: string
  bookedBy: string
}

class Payments {
  readonly records

  constructor(
    private readonly services: Services,
    private readonly orders: Orders,
  ) {
    const { db, access, jobQueue, people } = services
    this.records = new Records<OrderPayment>(db, 'order payment', {
      fields: ['orderId', 'collectionTime', 'collectionAmount'],
    })
    access.add('order payment', {
      find: id => this.records.get(id),
      read: ({ customerId }, user) => access.canRead(customerId, user),
      change: () => false,
    })
    jobQueue.on('order reminder', subject => {
      const [id] = subject.split(' ')
      const recipientIds = this.findOpenPlan(id)?.reminderIds ?? []
      // Successors are reminded in place of people who have left.
      const activeRecipientIds = recipientIds.map(people.selfOrSuccessorId)
      jobQueue.enqueueAll(
        'order reminder to',
        activeRecipientIds.flatMap(recipientId => (recipientId ? `${id} ${recipientId}` : [])),
      )
    })
    jobQueue.on('order reminder to', subject => this.remind(...(subject.split(' ') as [string, string])))
  }

  /** An order has at most one plan, which has the order's id. */
  addPlan(me: SessionUser, { orderInfoId, ...plan }: PaymentPlan) {
    const { people, jobQueue, now } = this.services
    if (this.orders.find(me, orderInfoId).plan) throw new Refused('该订单已有回款计划')
    const { id } = this.orders.findFor(me, orderInfoId, 'plan')
    if (plan.isReminder) {
      if (!plan.reminderIds.length) throw new Refused('请选择提醒用户')
      if (!plan.reminderTimes.length) throw new Refused('请选择提醒时间')
      if (!people.areColleagues(plan.reminderIds, me.companyId)) throw new Refused('只能选择用户')
      for (const time of plan.reminderTimes)
        jobQueue.schedule('order reminder', `${id} ${time}`, timeToDate(time)!.getTime())
    }
    this.orders.records.change(id, { plan: { ...plan, createId: me.userId, createdAt: now() } })
    return id
  }

  /** For resubmitted forms. Refuses once there are payments. */
  replacePlan(me: SessionUser, form: PaymentPlan) {
    const { id, plan, collected } = this.orders.find(me, form.orderInfoId)
    if (plan?.createId !== me.userId || collected) throw savedAlready()
    for (const time of plan.reminderTimes) this.services.jobQueue.schedule('order reminder', `${id} ${time}`)
    this.orders.records.change(id, { plan: undefined })
    return this.addPlan(me, form)
  }

  /** Returns the order's plan, if payments are still due. */
  private findOpenPlan(id: string) {
    const order = this.orders.records.get(id)
    if (!order?.plan || order.orderStatus > 2) return
    return order.collected < order.plan.collectionAmount ? order.plan : undefined
  }

  private remind(id: string, person: string) {
    const plan = this.findOpenPlan(id)
    if (!plan) return
    const { planName, collectionAmount, planCollectionTime } = plan
    const { orderName, collected } = this.orders.records.get(id)!
    const due = `${planCollectionTime} 应回款 ￥${moneyText(collectionAmount)}`
    const received = collected ? `，已回款 ￥${moneyText(collected)}` : ''
    this.services.chat.write(person, `回款提醒：订单“${orderName}”的回款计划“${planName}”，${due}${received}`)
  }

  /** Returns the plan and its payments, oldest first. */
  plan(me: SessionUser, id: string): CrmPaymentPlan {
    const order = this.orders.find(me, id)
    if (!order.plan) throw new Refused('该订单还没有回款计划')
    const { nameOf } = this.services.people
    const { planName, collectionAmount, collectionMethod, createId, createdAt } = order.plan
    const payments = this.records.list({ where: { orderId: id }, isOldestFirst: true })
    return {
      orderCollectionPlanId: id,
      planName,
      orderAmount: order.orderAmount,
      collectionAmount: order.collected,
      collectionPlanDetailList: [
        { collectionAmount, collectionMethod, createBy: nameOf(createId), createTime: formatDate(createdAt) },
        ...payments.map(payment => ({
          orderCollectionPlanDetailId: payment.id,
          collectionAmount: payment.collectionAmount,
          collectionMethod: payment.collectionMethod,
          createBy: nameOf(payment.bookedBy),
          createTime: formatDate(payment.createdAt),
        })),
      ],
    }
  }

  /** The first payment changes the order's status to "回款中" (2). */
  pay(me: SessionUser, { orderCollectionPlanId, ...payment }: Payment) {
    const order = this.orders.findFor(me, orderCollectionPlanId, 'pay')
    const { id, companyId, createId, customerId, collected } = order
    const { collectionAmount, collectionTime, credential } = payment
    const similarPayments = this.records.list({ where: { orderId: id, collectionAmount, collectionTime } })
    // Same receipt, amount and day: this is the same payment, sent again after a lost response.
    if (similarPayments.some(each => each.credential === credential))
      throw new Refused('该凭证的回款已登记，请查看回款记录')
    const saved = this.records.insert(
      { ...payment, orderId: id, customerId, bookedBy: me.userId },
      { companyId, ownerId: createId, createdAt: this.services.now() },
    )
    this.orders.records.change(id, {
      orderStatus: 2,
      collected: sumOfMoney([collected, collectionAmount]),
    })
    return saved.id
  }

  /** Replaces the payment that an earlier submit of the form has created. */
  replacePayment(me: SessionUser, id: string, payment: Payment) {
    const previous = this.records.get(id)
    const order = previous && this.orders.records.get(previous.orderId)
    if (!order || order.orderStatus > 2) throw savedAlready()
    this.records.remove(id)
    this.orders.records.change(order.id, {
      collected: sumOfMoney([order.collected, -previous.collectionAmount]),
    })
    return this.pay(me, payment)
  }
}

export const paymentsOf = defineDomain((services: Services) => new Payments(services, ordersOf(services)))
