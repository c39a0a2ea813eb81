import { z } from 'zod'
import type {
  CustomerStatistics,
  OrderStatistics,
  PeriodCounts,
  StatusStatistics,
} from '../../src/api/records/crm'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/formatting/dates'
import { roundToCents } from '../../src/app/formatting/money'
import { yieldIfNeeded } from '../../src/app/timing'
import { listQuery } from '../http/responses'
import { customerSources, customerTypes } from '../dictionaries/customers'
import { idsOrNone, oneOf } from '../http/fields'
import type { Services } from '../services'
import { contractsOf } from './contracts'
import { customersOf } from './customers'
import { ordersOf } from './orders'
import { paymentsOf } from './payments'
import { growth, comparedRanges, type TimeRange } from './periods'
import { quotationsOf } from './quotations'

/** Whose records count: the caller's (1), those of the ticked subordinates (2), or all (3). */
export const statisticsQuery = listQuery({ countScope: oneOf(1, 2, 3).default(3), userIds: idsOrNone })
type Scope = z.output<typeof statisticsQuery>

const sumOf = (counts: (number | undefined)[]) => counts.reduce<number>((sum, count = 0) => sum + count, 0)
const share = (count: number, total: number) => `${roundToCents((count / total) * 100)}%`

/** Where audits stand, by the numbers of the statistics. */
function audits(counts: Map<number, number>): StatusStatistics {
  const total = sumOf([...counts.values()])
  const shown = [
    { status: 1, of: [1, 2] },
    // What nobody has to audit counts as passed.
    { status: 3, of: [0, 3] },
    { status: 4, of: [4] },
  ].map(({ status, of }) => {
    const num = sumOf(of.map(one => counts.get(one)))
    return { status, num, rate: share(num, total) }
  })
  return { statusCountVoList: shown.filter(({ num }) => num) }
}

/** What was rejected is entered anew: it would count twice. */
const notRejected = { auditStatus: { not: 4 } }

/** The figures of the CRM. Other requests get their turn between the questions to the database. */
export class Statistics {
  constructor(private readonly services: Services) {}

  /** Nobody in particular, where all of the company count. */
  private peopleOf({ userId }: SessionUser, { countScope, userIds }: Scope) {
    if (countScope === 3) return undefined
    if (countScope === 1) return [userId]
    const staff = this.services.people.subordinatesOf(userId).map(user => user.userId)
    return userIds.length ? staff.filter(id => userIds.includes(id)) : staff
  }

  /** What is new in each period so far, how that compares, and the sum of its amounts. */
  private async news(count: (createdAt: TimeRange) => number, sum?: (createdAt: TimeRange) => number) {
    const news: Record<string, object> = {}
    for (const period of ['day', 'month', 'quarter', 'year'] as const) {
      const { current, last, yearAgo } = comparedRanges(period, this.services.now())
      const counted: number[] = []
      for (const stretch of [current, last, yearAgo]) {
        await yieldIfNeeded()
        counted.push(count(stretch))
      }
      await yieldIfNeeded()
      const [now, before, aYearAgo] = counted
      news[`${period}CountVo`] = {
        [`${period}Count`]: now,
        [`${period}Ratio`]: growth(now, before),
        [`${period}Yoy`]: growth(now, aYearAgo),
        [`${period}Sum`]: sum && roundToCents(sum(current)),
      }
    }
    return news as unknown as PeriodCounts
  }

  async customers(me: SessionUser, scope: Scope): Promise<CustomerStatistics> {
    const { records } = customersOf(this.services)
    const companyId = me.companyId
    const follower = this.peopleOf(me, scope)
    const where = { follower, ...notRejected }
    const news = await this.news(createdAt => records.count({ companyId, where: { ...where, createdAt } }))
    const filter = { companyId, where }
    const total = records.count(filter)
    await yieldIfNeeded()
    const ofType = records.countBy('customerTypeId', filter)
    await yieldIfNeeded()
    const ofSource = records.countBy('sourceId', filter)
    return {
      ...news,
      customerTypeVoList: customerTypes
        .map(({ id, name, childList = [] }) => {
          const count = sumOf([id, ...childList.map(child => child.id)].map(one => ofType.get(one)))
          return { name, count, percentage: share(count, total), childCount: childList.length }
        })
        .filter(({ count }) => count),
      customerSourceVoList: customerSources.flatMap(({ id, source }) => {
        const sourceCount = ofSource.get(id)
        return sourceCount
          ? { customerSource: source, sourceCount, percentage: share(sourceCount, total) }
          : []
      }),
    }
  }

  /** Of orders that nobody has cancelled or rejected and, by the day on which it came, of the money for them. */
  async orders(me: SessionUser, scope: Scope): Promise<OrderStatistics> {
    const { records } = ordersOf(this.services)
    const payments = paymentsOf(this.services).records
    const of = { companyId: me.companyId, ownerId: this.peopleOf(me, scope) }
    const made = (createdAt: TimeRange) => ({
      ...of,
      where: { createdAt, orderStatus: { not: 4 }, ...notRejected },
    })
    const amount = (createdAt: TimeRange) => records.sum('orderAmount', made(createdAt))
    const news = await this.news(createdAt => records.count(made(createdAt)), amount)

    const now = new Date(this.services.now())
    const [year, thisMonth] = [now.getFullYear(), now.getMonth()]
    const months = []
    // The last twelve: those below 0 are of last year, and say so.
    for (let month = thisMonth - 11; month <= thisMonth; month++) {
      const [from, before] = [month, month + 1].map(each => new Date(year, each).getTime())
      await yieldIfNeeded()
      const orderAmountSum = roundToCents(amount({ from, before }))
      await yieldIfNeeded()
      const collected = payments.sum('collectionAmount', {
        ...of,
        where: {
          collectionTime: {
            from: formatDate(from, 'YYYY-MM-DD'),
            before: formatDate(before, 'YYYY-MM-DD'),
          },
        },
      })
      months.push({
        month: month < 0 ? `${year - 1}年${month + 13}月` : `${month + 1}月`,
        orderAmountSum,
        collectionAmountSum: roundToCents(collected),
      })
    }
    return { ...news, rowthThrendCountVoList: months }
  }

  contracts(me: SessionUser, scope: Scope) {
    const filter = { companyId: me.companyId, where: { salesman: this.peopleOf(me, scope) } }
    return audits(contractsOf(this.services).records.countBy('auditStatus', filter))
  }

  quotations(me: SessionUser, scope: Scope) {
    const filter = { companyId: me.companyId, where: { bidder: this.peopleOf(me, scope) } }
    return audits(quotationsOf(this.services).records.countBy('auditStatus', filter))
  }
}
