import { markRaw, shallowRef, watch } from 'vue'
import { candidatesOf } from '@/app/candidates'
import type { Friend } from '@/chat/client/types'
import { chatClient, onChat } from '@/chat/current'
import { useOrganizationStore } from '@/stores/organization'
import { useRootStore } from '@/stores/root'

/** Keeps the list of colleagues and friends that the searches of the tabs go through. */
export function useUserList() {
  const root = useRootStore()
  const organization = useOrganizationStore()
  const friends = shallowRef<readonly Friend[]>([])

  // Colleagues come and go while the app is closed.
  void organization.fetchOrganizationList()

  /** What was known stays when the chat service doesn't answer. */
  const loadFriends = () =>
    chatClient()
      .then(client => client.getFriendList())
      .then(({ data }) => (friends.value = data))
      .catch(() => {})

  onChat('friendListUpdated', loadFriends)
  watch(
    () => root.isTimSDKReady,
    isReady => isReady && void loadFriends(),
    { immediate: true },
  )
  watch(
    [() => organization.organizationList, friends],
    ([tree, known]) => root.setSerachUserList(markRaw(candidatesOf(tree, known))),
    { immediate: true },
  )
}
