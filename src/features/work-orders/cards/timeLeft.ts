import type { WorkOrderDetail } from '@/api/records/workOrders'
import { addZorro } from '@/app/dates'

/** Completed, reviewed, cancelled. */
const over = [3, 4, 5]

/** There is no countdown once nobody works on it any more, or the first principal is overdue. */
export function countsDown(order?: WorkOrderDetail) {
  const parts = order?.workOrderDetailPrincipalVos ?? []
  return parts[0]?.status !== 6 && parts.some(({ status }) => !over.includes(status))
}

/** "02天03时00分". Days and hours are left out while they are 0; below a minute nothing is left. */
export function timeLeft(milliseconds: number) {
  const minutes = Math.floor(milliseconds / 60_000)
  if (minutes < 1) return ''
  const [days, hours] = [Math.floor(minutes / 1440), Math.floor(minutes / 60) % 24]
  const parts = [`${addZorro(minutes % 60)}分`]
  if (days || hours) parts.unshift(`${addZorro(hours)}时`)
  if (days) parts.unshift(`${addZorro(days)}天`)
  return parts.join('')
}
