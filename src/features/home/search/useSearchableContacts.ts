import { markRaw, watch } from 'vue'
import { chatContactsOf } from '@/app/people/chatContacts'
import { useFriends } from '@/chat/friends'
import { useOrganizationStore } from '@/stores/organization'

/** Keeps the store's list of colleagues and friends up to date. */
export function useSearchableContacts() {
  const organization = useOrganizationStore()
  const friends = useFriends()

  // Colleagues may have joined or left while the app was closed.
  void organization.fetchOrganizationList()
  watch(
    [() => organization.organizationList, friends],
    ([tree, friendList]) => (organization.candidates = markRaw(chatContactsOf(tree, friendList))),
    { immediate: true },
  )
}
