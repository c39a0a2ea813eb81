import type { WorkOrderDetail } from '@/api/records/workOrders'
import { padZero } from '@/app/formatting/dates'

/** There is no countdown once the only principal has completed the work, or the first is overdue. */
export function countsDown(order?: WorkOrderDetail) {
  const parts = order?.workOrderDetailPrincipalVos ?? []
  const first = parts[0]?.status
  return !!first && first !== 6 && !(first === 3 && parts.length === 1)
}

/** "02天03时00分". Days and hours are left out while they are 0; below a minute nothing is left. */
export function timeLeft(milliseconds: number) {
  const minutes = Math.floor(milliseconds / 60_000)
  if (minutes < 1) return ''
  const [days, hours] = [Math.floor(minutes / 1440), Math.floor(minutes / 60) % 24]
  const parts = [`${padZero(minutes % 60)}分`]
  if (days || hours) parts.unshift(`${padZero(hours)}时`)
  if (days) parts.unshift(`${padZero(days)}天`)
  return parts.join('')
}
