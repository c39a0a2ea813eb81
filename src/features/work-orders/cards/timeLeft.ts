import type { WorkOrderDetail } from '@/api/records/workOrders'
import { addZorro } from '@/app/dates'

/** Time matters until the only principal is done, or the first is late. */
export function countsDown(order?: WorkOrderDetail) {
  const parts = order?.workOrderDetailPrincipalVos ?? []
  const first = parts[0]?.status
  return !!first && first !== 6 && !(first === 3 && parts.length === 1)
}

/** Days, hours and minutes from the first that counts. Nothing when less than a minute is left. */
export function timeLeft(milliseconds: number) {
  const minutes = Math.floor(milliseconds / 60_000)
  if (minutes < 1) return ''
  const [days, hours] = [Math.floor(minutes / 1440), Math.floor(minutes / 60) % 24]
  const parts = [`${addZorro(minutes % 60)}分`]
  if (days || hours) parts.unshift(`${addZorro(hours)}时`)
  if (days) parts.unshift(`${addZorro(days)}天`)
  return parts.join('')
}
