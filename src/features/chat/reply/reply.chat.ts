import { emitAppEvent } from '@/app/events'
import type { ChatExtension } from '../extensions'
import { useChatDrafts } from '../input/chatDrafts'
import { isQuotable, quoteOf, toQuotedFields } from './quote'
import ReplyBar from './ReplyBar.vue'
import ReplyCard from './ReplyCard.vue'

/** Replies that quote a message. */
export const chat: ChatExtension = {
  cards: { reply: ReplyCard },
  actions: [
    {
      key: 'reply',
      name: '回复',
      order: 6,
      shows: (message, { isWritable }) => isWritable && isQuotable(message),
      run(message, { id }) {
        useChatDrafts().setQuote(id, quoteOf(message))
        emitAppEvent('replyBegun')
      },
    },
  ],
  inputParts: [ReplyBar],
  messageBuilders: [
    {
      order: 1,
      build({ text, quote }, client, receiver) {
        if (!quote) return
        const { id, name } = quote
        const record = {
          replyContent: text,
          replyMsgID: id,
          replyMsgUserName: name,
          ...toQuotedFields(quote),
        }
        const payload = { data: JSON.stringify(record), description: 'reply', extension: '' }
        return client.createCustomMessage({ ...receiver, payload })
      },
    },
  ],
}
