import type { WorkOrderDetail } from '@/api/records/workOrders'
import { padZero } from '@/app/formatting/dates'

/** Whether to show a countdown: not if the first assignee is overdue, or the only one has finished. */
export function countsDown(order?: WorkOrderDetail) {
  const parts = order?.workOrderDetailPrincipalVos ?? []
  const first = parts[0]?.status
  return !!first && first !== 6 && !(first === 3 && parts.length === 1)
}

/** Returns "02天03时00分", without leading units that are 0. Empty below one minute. */
export function timeLeft(milliseconds: number) {
  const minutes = Math.floor(milliseconds / 60_000)
  if (minutes < 1) return ''
  const [days, hours] = [Math.floor(minutes / 1440), Math.floor(minutes / 60) % 24]
  const parts = [`${padZero(minutes % 60)}分`]
  if (days || hours) parts.unshift(`${padZero(hours)}时`)
  if (days) parts.unshift(`${padZero(days)}天`)
  return parts.join('')
}
