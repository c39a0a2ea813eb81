import { computed, shallowRef } from 'vue'
import { candidatesOf } from '@/app/candidates'
import type { Friend } from '@/chat/client/types'
import { chatClient } from '@/chat/current'
import { useOrganizationStore } from '@/stores/organization'

/** Colleagues and friends: whom the phone knows already at once, the others as soon as they have come. */
export function useCandidates() {
  const organization = useOrganizationStore()
  const friends = shallowRef<readonly Friend[]>([])
  const candidates = computed(() => candidatesOf(organization.organizationList, friends.value))
  const settled = shallowRef(false)

  const loadFriends = async () => (friends.value = (await (await chatClient()).getFriendList()).data)
  async function load() {
    settled.value = false
    await Promise.allSettled([organization.fetchOrganizationList(), loadFriends()])
    settled.value = true
  }
  void load()

  return { candidates, loading: computed(() => !settled.value), load }
}
