import type { ChatExtension } from '@/features/chat/extensions'
import { statisticCard } from './statistic'
import WorkOrder from './WorkOrder.vue'
import WorkOrderRemind from './WorkOrderRemind.vue'

/** What the chat shows of notices about work orders. */
export const chat: ChatExtension = {
  cards: {
    workOrder: { card: WorkOrder, preview: '[工单]' },
    workOrder_remind: { card: WorkOrderRemind, preview: '[工单]' },
    work_order_sys_remind: { card: statisticCard, preview: '[工单统计]' },
  },
}
