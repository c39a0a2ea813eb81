import { defineAsyncComponent, h, type FunctionalComponent } from 'vue'
import type { ChatExtension } from '@/features/chat/extensions'
import { useChatContext } from '@/features/chat/chatContext'

const ChatTodos = defineAsyncComponent(() => import('./ChatTodos.vue'))

/** A list of to-dos in the open chat. Type 2 shows quick notes only. */
function listForOpenChat(type?: 2) {
  const list: FunctionalComponent = props => {
    const { isGroup, to } = useChatContext()
    return h(ChatTodos, { ...props, type, ...(isGroup ? { imGroup: to } : { chatWithCode: to }) })
  }
  list.inheritAttrs = false
  return list
}

export const chat: ChatExtension = {
  tabs: {
    workOrder: listForOpenChat(),
    flash: listForOpenChat(2),
  },
}
