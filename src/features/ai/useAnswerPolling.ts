import { ref, watch } from 'vue'
import { useChatStore } from '@/stores/chat'

/** Returns a flag. While it is set and the phone is online, `loadAnswer` is called every 2 s. */
export function useAnswerPolling(loadAnswer: () => unknown) {
  const isPolling = ref(false)
  watch(isPolling, (_is, _was, onCleanup) => {
    if (!isPolling.value) return
    const timer = setInterval(() => useChatStore().isOffline || loadAnswer(), 2000)
    onCleanup(() => clearInterval(timer))
  })
  return isPolling
}
