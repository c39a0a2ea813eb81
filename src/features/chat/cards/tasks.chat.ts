import type { ChatExtension } from '../extensions'

/** Reminders about to-dos and work orders. */
export const chat: ChatExtension = {
  cards: {
    agencyJob_remind: { label: '[工单提醒]', isReduced: true },
    target_remind: { label: '[工单提醒]', isReduced: true },
    agencyJob: { label: '[工单提醒]' },
    work_order_sys_remind: {},
  },
}
