import { shallowRef, watch } from 'vue'
import { useChatStore } from '@/stores/chat'
import type { Friend } from './client/types'
import { chatClient, onChat } from './currentClient'

/** The user's friends, updated after changes. Empty until they are loaded. */
export function useFriends() {
  const friends = shallowRef<readonly Friend[]>([])

  /** Keeps the current list if the chat service doesn't answer. */
  const load = () =>
    chatClient()
      .then(client => client.getFriendList())
      .then(({ data }) => (friends.value = data))
      .catch(() => {})

  onChat('friendListUpdated', load)
  watch(
    () => useChatStore().isReady,
    isReady => isReady && void load(),
    { immediate: true },
  )
  return friends
}
