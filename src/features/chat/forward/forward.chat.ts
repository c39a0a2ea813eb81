import { h } from 'vue'
import { TYPES, type ChatMessage } from '@/chat/client/types'
import { hasWeChat } from '@/platform/wechat'
import type { ChatExtension } from '../extensions'
import { forwardAsHistory, forwardOne, forwardEach, sendToWeChat } from './forwarding'
import { openHistory } from './mergedHistory'
import MergedHistory from './MergedHistory.vue'

const MergedMessage = ({ message: { payload } }: { message: ChatMessage<'TIMRelayElem'> }) =>
  h(MergedHistory, { history: payload, onClick: () => openHistory({ currentList: payload }) })
MergedMessage.props = ['message', 'isMine']

export const chat: ChatExtension = {
  messages: { [TYPES.MERGED]: MergedMessage },
  actions: [{ key: 'forwardOne', name: '转发', order: 1, run: forwardOne }],
  selectionActions: [
    { name: '逐一转发', order: 1, run: forwardEach },
    { name: '合并转发', order: 2, run: forwardAsHistory },
    { name: '微信发送', order: 3, shows: () => hasWeChat, run: sendToWeChat },
  ],
}
