import { $t } from '@/app/notices'
import type { WorkType } from '@/features/work-orders/form/newWork'
import type { ChatExtension, MessageAction, TextAction } from '../extensions'
import EmphasisList from './EmphasisList.vue'
import { createImport } from './keyItems'
import { createAgencys, startWork } from './newWork'
import NewWorkOrderList from './NewWorkOrderList.vue'
import TopMsgIcon from './TopMsgIcon.vue'
import TopMsgList from './TopMsgList.vue'
import WorkOfChat from './WorkOfChat.vue'

const ofMessage = (key: string, name: string, order: number, type: WorkType): MessageAction => ({
  key,
  name,
  order,
  run: (message, chat) => createAgencys(message, chat, type),
})

const ofText = (name: string, from: number, type: WorkType): TextAction => ({
  name,
  from,
  run(input) {
    if (!input.text.trim()) return $t('输入框内容为空')
    startWork(input.chat, { type, title: input.text, written: input.text })
  },
})

/** What is agreed in a chat becomes work, and what its people share stands beside it. */
export const chat: ChatExtension = {
  tabs: { topMsg: TopMsgList, newWorkOrder: NewWorkOrderList, emphasis: EmphasisList },
  actions: [
    ofMessage('workOrder', '工单', 9, 3),
    ofMessage('flash', '闪记', 10, 1),
    ofMessage('share', '分享', 11, 2),
    { key: 'import', name: '重点', order: 12, run: createImport },
  ],
  textActions: [ofText('工单', 10, 3), ofText('闪记', 10, 1), ofText('问题', 20, 2)],
  layers: [WorkOfChat, TopMsgIcon],
}
