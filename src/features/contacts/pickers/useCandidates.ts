import { computed, ref } from 'vue'
import { chatContactsOf } from '@/app/people/chatContacts'
import { useFriends } from '@/chat/friends'
import { useOrganizationStore } from '@/stores/organization'

/** Colleagues and friends: whom the phone knows already at once, the others as soon as they have come. */
export function useCandidates() {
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

  /** The company itself always arrives. A visitor may find nobody in it. */
  const isKnown = computed(() => !!organization.organizationList.length || !!candidates.value.length)

  return { candidates, isKnown, loading, load }
}
