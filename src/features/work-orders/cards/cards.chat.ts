import type { ChatExtension } from '@/features/chat/extensions'
import { statisticCard } from './statisticCard'
import PartStatusCard from './PartStatusCard.vue'
import ReminderCard from './ReminderCard.vue'

export const chat: ChatExtension = {
  cards: { workOrder: PartStatusCard, workOrder_remind: ReminderCard, work_order_sys_remind: statisticCard },
}
