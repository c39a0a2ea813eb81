import { TYPES } from '@/chat/client/types'
import { pinMessage } from '../pins/pins'
import type { ChatExtension } from '../extensions'
import { remainingMentions } from './mentions'
import MentionWriter from './MentionWriter.vue'

export const chat: ChatExtension = {
  inputParts: [MentionWriter],
  messageBuilders: [
    {
      order: 2,
      build({ text, mentions = [] }, client, receiver) {
        const atUserList = remainingMentions(text, mentions).flatMap(({ ids }) => ids)
        if (atUserList.length)
          return client.createMentionMessage({ ...receiver, payload: { text, atUserList } })
      },
      /** Pins messages that mention everyone. */
      onSent(message, chat) {
        if (message.type === TYPES.TEXT && message.payload.atUserList?.includes(TYPES.EVERYONE))
          void pinMessage(message, chat)
      },
    },
  ],
}
