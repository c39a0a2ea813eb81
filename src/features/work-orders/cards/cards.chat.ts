import type { ChatExtension } from '@/features/chat/extensions'
import { statisticCard } from './statistic'
import OutcomeCard from './OutcomeCard.vue'
import WorkOrderRemind from './WorkOrderRemind.vue'

/** What the chat shows of notices about work orders. */
export const chat: ChatExtension = {
  cards: { workOrder: OutcomeCard, workOrder_remind: WorkOrderRemind, work_order_sys_remind: statisticCard },
}
