import { defineAsyncComponent, h, type Component, type FunctionalComponent } from 'vue'
import type { ChatExtension } from '@/features/chat/extensions'
import { useOpenChat } from '@/features/chat/openChat'

/** Tells the list whose chat is open. */
const ofChat = (load: () => Promise<{ default: Component }>) => {
  const list = defineAsyncComponent(load)
  const ofOpenChat: FunctionalComponent = props => {
    const { isGroup, to } = useOpenChat()
    return h(list, { ...props, ...(isGroup ? { imGroup: to } : { chatWithCode: to }) })
  }
  ofOpenChat.inheritAttrs = false
  return ofOpenChat
}

export const chat: ChatExtension = {
  tabs: {
    workOrder: ofChat(() => import('./WorkOrderList.vue')),
    flash: ofChat(() => import('./FlashList.vue')),
  },
}
