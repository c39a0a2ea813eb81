import { defineAsyncComponent, h, type FunctionalComponent } from 'vue'
import type { ChatExtension } from '@/features/chat/extensions'
import { useOpenChat } from '@/features/chat/openChat'

const ChatTodos = defineAsyncComponent(() => import('./ChatTodos.vue'))

/** Tells the list whose chat is open, and what it shows. */
function ofOpenChat(type?: 2) {
  const list: FunctionalComponent = props => {
    const { isGroup, to } = useOpenChat()
    return h(ChatTodos, { ...props, type, ...(isGroup ? { imGroup: to } : { chatWithCode: to }) })
  }
  list.inheritAttrs = false
  return list
}

export const chat: ChatExtension = {
  tabs: {
    workOrder: ofOpenChat(),
    flash: ofOpenChat(2),
  },
}
