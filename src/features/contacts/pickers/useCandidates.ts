import { computed, shallowRef } from 'vue'
import { getOrganizing } from '@/api'
import type { Organization } from '@/app/organization'
import type { Friend } from '@/chat/client/types'
import { chatClient } from '@/chat/session'
import { candidatesOf } from '@/app/candidates'

/** Colleagues and friends, each list shown as soon as it has come. */
export function useCandidates() {
  const tree = shallowRef<Organization>([])
  const friends = shallowRef<readonly Friend[]>([])
  const loading = shallowRef(true)

  const loadTree = async () => (tree.value = (await getOrganizing())?.data ?? [])
  const loadFriends = async () => (friends.value = (await (await chatClient()).getFriendList()).data)
  void Promise.allSettled([loadTree(), loadFriends()]).then(() => (loading.value = false))

  return { candidates: computed(() => candidatesOf(tree.value, friends.value)), loading }
}
