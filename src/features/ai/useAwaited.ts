import { ref, watch } from 'vue'
import { useChatStore } from '@/stores/chat'

/** On while an answer is written of which this page hears nothing: `look` runs until it finds the end. */
export function useAwaited(look: () => unknown) {
  const isAwaited = ref(false)
  watch(isAwaited, (_is, _was, tidy) => {
    if (!isAwaited.value) return
    const looking = setInterval(() => useChatStore().isOffline || look(), 2000)
    tidy(() => clearInterval(looking))
  })
  return isAwaited
}
