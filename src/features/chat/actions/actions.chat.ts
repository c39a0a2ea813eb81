import { TYPES } from '@/chat/client/types'
import { hasWeChat } from '@/platform/wechat'
import { selectionActions, type ChatExtension } from '../extensions'
import { chatFileOf } from '../chatFiles'
import { pinMessage, pinNotice } from '../pins/pins'
import { deleteMsg, isTooOldToRecall, revokeMsg } from './recall'
import { startSelecting } from './selection'
import PinNotice from '../pins/PinNotice.vue'
import { shareFileToWeChat } from './weChat'

export const chat: ChatExtension = {
  cards: { [pinNotice]: PinNotice },
  actions: [
    {
      key: 'startChoosing',
      name: '多选',
      order: 2,
      shows: () => selectionActions.length > 0,
      run: (_, chat) => startSelecting(chat),
    },
    {
      key: 'revokeMsg',
      name: '撤回',
      order: 4,
      shows: message => !isTooOldToRecall(message),
      run: revokeMsg,
    },
    {
      key: 'shareFileToWeChat',
      name: '微信',
      order: 5,
      shows: message => hasWeChat && !!chatFileOf(message),
      run: shareFileToWeChat,
    },
    {
      key: 'deleteMsg',
      name: '删除',
      order: 7,
      run: deleteMsg,
    },
    {
      key: 'toMsg',
      name: '置顶',
      order: 8,
      // Notices about pinned messages can't be pinned themselves.
      shows: (message, { isGroup, isWritable }) =>
        isGroup &&
        isWritable &&
        !(message.type === TYPES.CUSTOM && message.payload.description === pinNotice),
      run: pinMessage,
    },
  ],
}
