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

/** `countScope` 1: records of the user, 2: of the chosen subordinates (by default all), 3: of the company. */
export const statisticsQuery = listQuery({ countScope: oneOf(1, 2, 3).default(3), userIds: idsOrNone })
type Scope = z.output<typeof statisticsQuery>

const sumOf = (counts: (number | undefined)[]) => counts.reduce<number>((sum, count = 0) => sum + count, 0)
const percentOf = (count: number, total: number) => `${roundToCents((count / total) * 100)}%`

/** Returns totals of waiting (1), passed (3) and rejected (4) audits. */
function toStatusStatistics(counts: Map<number, number>): StatusStatistics {
  const total = sumOf([...counts.values()])
  const shown = [
    { status: 1, statuses: [1, 2] },
    // Records that need no audit count as passed.
    { status: 3, statuses: [0, 3] },
    { status: 4, statuses: [4] },
  ].map(({ status, statuses }) => {
    const num = sumOf(statuses.map(auditStatus => counts.get(auditStatus)))
    return { status, num, rate: percentOf(num, total) }
  })
  return { statusCountVoList: shown.filter(({ num }) => num) }
}

/** Rejected records may be entered again, and would then count twice. */
const notRejected = { auditStatus: { not: 4 } }

/** Lets other requests run between the database queries. */
export class Statistics {
  constructor(private readonly services: Services) {}

  private countedUserIds({ userId }: SessionUser, { countScope, userIds }: Scope) {
    if (countScope === 3) return undefined
    if (countScope === 1) return [userId]
    const subordinateIds = this.services.people.subordinatesOf(userId).map(user => user.userId)
    return userIds.length ? subordinateIds.filter(id => userIds.includes(id)) : subordinateIds
  }

  /** Counts the new records of today, this month, quarter and year, with their growth and the sum of their amounts. */
  private async countNew(count: (createdAt: TimeRange) => number, sum?: (createdAt: TimeRange) => number) {
    const counts: Record<string, object> = {}
    for (const period of ['day', 'month', 'quarter', 'year'] as const) {
      const { current, last, yearAgo } = comparedRanges(period, this.services.now())
      const counted: number[] = []
      for (const range of [current, last, yearAgo]) {
        await yieldIfNeeded()
        counted.push(count(range))
      }
      await yieldIfNeeded()
      const [now, before, aYearAgo] = counted
      counts[`${period}CountVo`] = {
        [`${period}Count`]: now,
        [`${period}Ratio`]: growth(now, before),
        [`${period}Yoy`]: growth(now, aYearAgo),
        [`${period}Sum`]: sum && roundToCents(sum(current)),
      }
    }
    return counts as unknown as PeriodCounts
  }

  async customers(me: SessionUser, scope: Scope): Promise<CustomerStatistics> {
    const { records } = customersOf(this.services)
    const companyId = me.companyId
    const follower = this.countedUserIds(me, scope)
    const where = { follower, ...notRejected }
    const counts = await this.countNew(createdAt =>
      records.count({ companyId, where: { ...where, createdAt } }),
    )
    const filter = { companyId, where }
    const total = records.count(filter)
    await yieldIfNeeded()
    const countsByType = records.countBy('customerTypeId', filter)
    await yieldIfNeeded()
    const countsBySource = records.countBy('sourceId', filter)
    return {
      ...counts,
      customerTypeVoList: customerTypes
        .map(({ id, name, childList = [] }) => {
          const count = sumOf([id, ...childList.map(child => child.id)].map(id => countsByType.get(id)))
          return { name, count, percentage: percentOf(count, total), childCount: childList.length }
        })
        .filter(({ count }) => count),
      customerSourceVoList: customerSources.flatMap(({ id, source }) => {
        const sourceCount = countsBySource.get(id)
        return sourceCount
          ? { customerSource: source, sourceCount, percentage: percentOf(sourceCount, total) }
          : []
      }),
    }
  }

  /** Leaves out cancelled and rejected orders. Payments count for the month in which they were received. */
  async orders(me: SessionUser, scope: Scope): Promise<OrderStatistics> {
    const { records } = ordersOf(this.services)
    const payments = paymentsOf(this.services).records
    const owners = { companyId: me.companyId, ownerId: this.countedUserIds(me, scope) }
    const filterFor = (createdAt: TimeRange) => ({
      ...owners,
      where: { createdAt, orderStatus: { not: 4 }, ...notRejected },
    })
    const amount = (createdAt: TimeRange) => records.sum('orderAmount', filterFor(createdAt))
    const counts = await this.countNew(createdAt => records.count(filterFor(createdAt)), amount)

    const now = new Date(this.services.now())
    const [year, thisMonth] = [now.getFullYear(), now.getMonth()]
    const months = []
    // The last twelve months. Numbers below 0 belong to last year.
    for (let month = thisMonth - 11; month <= thisMonth; month++) {
      const [from, before] = [month, month + 1].map(each => new Date(year, each).getTime())
      await yieldIfNeeded()
      const orderAmountSum = roundToCents(amount({ from, before }))
      await yieldIfNeeded()
      const collected = payments.sum('collectionAmount', {
        ...owners,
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
    return { ...counts, rowthThrendCountVoList: months }
  }

  contracts(me: SessionUser, scope: Scope) {
    const filter = { companyId: me.companyId, where: { salesman: this.countedUserIds(me, scope) } }
    return toStatusStatistics(contractsOf(this.services).records.countBy('auditStatus', filter))
  }

  quotations(me: SessionUser, scope: Scope) {
    const filter = { companyId: me.companyId, where: { bidder: this.countedUserIds(me, scope) } }
    return toStatusStatistics(quotationsOf(this.services).records.countBy('auditStatus', filter))
  }
}
