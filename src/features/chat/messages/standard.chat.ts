import { toast } from '@/app/toasts'
import { copyText } from '@/platform/clipboard'
import { isAndroid } from '@/platform/system'
import { TYPES } from '@/chat/client/types'
import type { ChatExtension } from '../extensions'
import AudioMessage from './AudioMessage.vue'
import CustomMessage from './CustomMessage.vue'
import FileMessage from './FileMessage.vue'
import ImageMessage from './ImageMessage.vue'
import TextMessage from './TextMessage.vue'
import VideoMessage from './VideoMessage.vue'
import { showVoiceText } from './voice'

/** Android itself shows that something was copied. */
const copy = (text: string) =>
  copyText(text).then(
    () => isAndroid || toast('已复制'),
    () => toast('复制失败'),
  )

/** Messages and actions that every chat has. */
export const chat: ChatExtension = {
  messages: {
    [TYPES.TEXT]: TextMessage,
    [TYPES.SOUND]: AudioMessage,
    [TYPES.IMAGE]: ImageMessage,
    [TYPES.VIDEO]: VideoMessage,
    [TYPES.FILE]: FileMessage,
    [TYPES.CUSTOM]: CustomMessage,
  },
  actions: [
    {
      key: 'copy',
      name: '复制',
      order: 3,
      shows: ({ type }) => type === TYPES.TEXT,
      run: message => message.type === TYPES.TEXT && copy(message.payload.text),
    },
    {
      key: 'voiceToText',
      name: '转文字',
      order: 13,
      shows: ({ type }) => type === TYPES.SOUND,
      run: message => message.type === TYPES.SOUND && showVoiceText(message),
    },
  ],
}
