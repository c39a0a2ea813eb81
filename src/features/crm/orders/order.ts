import type { CrmOrder } from '@/api/records/crm'
import { sumOfMoney } from '@/app/formatting/money'
import { crmAuditStatusList } from '../rules'

export const orderStatusList = [
  { label: '待回款', value: 1, color: '#B8741A' },
  { label: '回款中', value: 2, color: '#06AE57' },
  { label: '已完成', value: 3, color: '#4B7902' },
  { label: '已取消', value: 4, color: '#AAAAAA' },
]

/** For orders, planned payments and received ones. */
export const paymentMethods = ['现金', '银行转账', '微信', '支付宝', '支票', '其他'].map((label, index) => ({
  label,
  value: index + 1,
}))

const isAuditDone = ({ approvalStatus }: Pick<CrmOrder, 'approvalStatus'>) =>
  approvalStatus === 0 || approvalStatus === 3

/** Returns the order's status if it needs no audit, is approved or cancelled, otherwise that of its audit. */
export const orderStatusChip = (order: Pick<CrmOrder, 'approvalStatus'> & { orderStatus: number }) =>
  isAuditDone(order) || order.orderStatus === 4
    ? orderStatusList.find(({ value }) => value === order.orderStatus)
    : crmAuditStatusList.find(({ value }) => value === order.approvalStatus)

/** The actions that an order allows. The server uses the same function. */
export function crmOrderActions(
  order: Pick<CrmOrder, 'approvalStatus' | 'orderStatus' | 'orderCollectionPlanId' | 'canChange'>,
) {
  const { approvalStatus, orderStatus = 1, orderCollectionPlanId, canChange } = order
  const hasPlan = !!orderCollectionPlanId
  const isOpen = canChange && isAuditDone(order)
  return {
    plan: isOpen && orderStatus === 1 && !hasPlan,
    pay: isOpen && orderStatus <= 2 && hasPlan,
    finish: isOpen && orderStatus === 2 && hasPlan,
    cancel: isOpen && orderStatus === 1,
    repeat: isAuditDone(order) && orderStatus >= 3,
    remove: canChange && orderStatus === 4,
    edit: canChange && approvalStatus <= 1 && (orderStatus === 1 || orderStatus === 4),
  }
}

type PaymentProgress = Pick<CrmOrder, 'collectionAmount' | 'orderAmount'>

/** At least 0, since customers may pay too much. */
export const outstandingAmount = ({ orderAmount, collectionAmount }: PaymentProgress) =>
  Math.max(0, sumOfMoney([orderAmount, -collectionAmount]))

/** Paid share in percent, rounded down. `toPrecision` turns 28.999999999999996 into 29 first. */
export const paymentPercent = ({ collectionAmount, orderAmount }: PaymentProgress) =>
  orderAmount ? Math.trunc(Number(((collectionAmount / orderAmount) * 100).toPrecision(12))) : 0
