import { TYPES } from '@/chat/client/types'
import { pinMessage } from '../pins/pins'
import type { ChatExtension } from '../extensions'
import { standingMentions } from './mentions'
import MentionWriter from './MentionWriter.vue'

/** Members of a group that a text calls by name. */
export const chat: ChatExtension = {
  inputParts: [MentionWriter],
  messageBuilders: [
    {
      order: 2,
      make({ text, mentions = [] }, client, receiver) {
        const atUserList = standingMentions(text, mentions).flatMap(({ ids }) => ids)
        if (atUserList.length)
          return client.createMentionMessage({ ...receiver, payload: { text, atUserList } })
      },
      /** What concerns everyone stays in sight. */
      sent(message, chat) {
        if (message.type === TYPES.TEXT && message.payload.atUserList?.includes(TYPES.EVERYONE))
          void pinMessage(message, chat)
      },
    },
  ],
}
