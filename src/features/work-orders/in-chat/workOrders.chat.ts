import { toast } from '@/app/toasts'
import type { ChatExtension, MessageAction, TextAction } from '@/features/chat/extensions'
import type { WorkType } from '../form/newWorkOrder'
import { startWorkOf, startWork } from './startWorkOrder'
import ChatWorkOrders from './ChatWorkOrders.vue'
import WorkOfChat from './WorkOfChat.vue'

const ofMessage = (key: string, name: string, order: number, type: WorkType): MessageAction => ({
  key,
  name,
  order,
  run: (message, chat) => startWorkOf(message, chat, type),
})

const ofText = (name: string, minLength: number, type: WorkType): TextAction => ({
  name,
  minLength,
  run(input) {
    if (!input.text.trim()) return toast('输入框内容为空')
    startWork(input.chat, { type, title: input.text, written: input.text })
  },
})

/** What is agreed in a chat becomes work, and the work orders of its people stand beside it. */
export const chat: ChatExtension = {
  tabs: { newWorkOrder: ChatWorkOrders },
  actions: [
    ofMessage('workOrder', '工单', 9, 3),
    ofMessage('flash', '闪记', 10, 1),
    ofMessage('share', '分享', 11, 2),
  ],
  textActions: [ofText('工单', 10, 3), ofText('闪记', 10, 1), ofText('问题', 20, 2)],
  overlays: [WorkOfChat],
}
