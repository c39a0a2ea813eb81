import { computed, ref } from 'vue'
import { chatContactsOf } from '@/app/people/chatContacts'
import { useFriends } from '@/chat/friends'
import { useOrganizationStore } from '@/stores/organization'

/** Colleagues and friends. Those stored on the phone are available at once, others after loading. */
export function useChatContacts() {
  const organization = useOrganizationStore()
  const friends = useFriends()
  const candidates = computed(() => chatContactsOf(organization.organizationList, friends.value))
  const loading = ref(true)

  async function load() {
    loading.value = true
    await organization.fetchOrganizationList()
    loading.value = false
  }
  void load()

  /** Whether the list has been loaded. It may be empty, for example for a company's visitors. */
  const isKnown = computed(() => !!organization.organizationList.length || !!candidates.value.length)

  return { candidates, isKnown, loading, load }
}
