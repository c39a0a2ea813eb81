import type { CrmOrder } from '@/api/records/crm'
import { sumOfMoney } from '@/app/formatting/money'
import { crmAuditStatusList } from '../rules'

export const orderStatusList = [
  { label: '待回款', value: 1, color: '#B8741A' },
  { label: '回款中', value: 2, color: '#06AE57' },
  { label: '已完成', value: 3, color: '#4B7902' },
  { label: '已取消', value: 4, color: '#AAAAAA' },
]

/** How orders are paid, and what has come in for them. */
export const payType = ['现金', '银行转账', '微信', '支付宝', '支票', '其他'].map((label, index) => ({
  label,
  value: index + 1,
}))

const isCleared = ({ approvalStatus }: Pick<CrmOrder, 'approvalStatus'>) =>
  approvalStatus === 0 || approvalStatus === 3

/** Until it is passed, an order shows where its audit stands. Nobody audits a cancelled one. */
export const orderStatusChip = (order: Pick<CrmOrder, 'approvalStatus'> & { orderStatus: number }) =>
  isCleared(order) || order.orderStatus === 4
    ? orderStatusList.find(({ value }) => value === order.orderStatus)
    : crmAuditStatusList.find(({ value }) => value === order.approvalStatus)

/** What can be done with an order now. The server asks here too. */
export function crmOrderActions(
  order: Pick<CrmOrder, 'approvalStatus' | 'orderStatus' | 'orderCollectionPlanId' | 'canChange'>,
) {
  const { approvalStatus, orderStatus = 1, orderCollectionPlanId, canChange } = order
  const hasPlan = !!orderCollectionPlanId
  const isOpen = canChange && isCleared(order)
  return {
    plan: isOpen && orderStatus === 1 && !hasPlan,
    pay: isOpen && orderStatus <= 2 && hasPlan,
    finish: isOpen && orderStatus === 2 && hasPlan,
    cancel: isOpen && orderStatus === 1,
    repeat: isCleared(order) && orderStatus >= 3,
    remove: canChange && orderStatus === 4,
    edit: canChange && approvalStatus <= 1 && (orderStatus === 1 || orderStatus === 4),
  }
}

type Paid = Pick<CrmOrder, 'collectionAmount' | 'orderAmount'>

/** What is still to come. Too much may have come. */
export const openAmount = ({ orderAmount, collectionAmount }: Paid) =>
  Math.max(0, sumOfMoney([orderAmount, -collectionAmount]))

/** Whole per cent of the money that has come in, cut, not rounded. 0.29 x 100 is 29, not 28.999999999999996. */
export const progressOf = ({ collectionAmount, orderAmount }: Paid) =>
  orderAmount ? Math.trunc(Number(((collectionAmount / orderAmount) * 100).toPrecision(12))) : 0
