import { toast } from '@/app/toasts'
import type { ChatExtension, MessageAction, TextAction } from '@/features/chat/extensions'
import type { WorkType } from '../form/newWorkOrder'
import { startFromMessage, startWorkOrder } from './startWorkOrder'
import ChatWorkOrders from './ChatWorkOrders.vue'
import WorkOfChat from './WorkOfChat.vue'

const toMessageAction = (key: string, name: string, order: number, type: WorkType): MessageAction => ({
  key,
  name,
  order,
  run: (message, chat) => startFromMessage(message, chat, type),
})

const toTextAction = (name: string, minLength: number, type: WorkType): TextAction => ({
  name,
  minLength,
  run(input) {
    if (!input.text.trim()) return toast('输入框内容为空')
    startWorkOrder(input.chat, { type, title: input.text, written: input.text })
  },
})

/** Adds actions that create work orders from messages and typed texts, and a tab with the chat's work orders. */
export const chat: ChatExtension = {
  tabs: { newWorkOrder: ChatWorkOrders },
  actions: [
    toMessageAction('workOrder', '工单', 9, 3),
    toMessageAction('flash', '闪记', 10, 1),
    toMessageAction('share', '分享', 11, 2),
  ],
  textActions: [toTextAction('工单', 10, 3), toTextAction('闪记', 10, 1), toTextAction('问题', 20, 2)],
  overlays: [WorkOfChat],
}
