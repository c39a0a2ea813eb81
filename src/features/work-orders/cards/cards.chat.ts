import type { ChatExtension } from '@/features/chat/extensions'
import WorkOrder from './WorkOrder.vue'
import WorkOrderRemind from './WorkOrderRemind.vue'

/** What the chat shows of notices about work orders. */
export const chat: ChatExtension = {
  cards: {
    workOrder: { card: WorkOrder, preview: '[工单]' },
    workOrder_remind: { card: WorkOrderRemind, preview: '[工单]' },
  },
}
