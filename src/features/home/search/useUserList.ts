import { markRaw, watch } from 'vue'
import { chatContactsOf } from '@/app/people/chatContacts'
import { useFriends } from '@/chat/friends'
import { useOrganizationStore } from '@/stores/organization'

/** Keeps the list of colleagues and friends that the searches of the tabs go through. */
export function useUserList() {
  const organization = useOrganizationStore()
  const friends = useFriends()

  // Colleagues come and go while the app is closed.
  void organization.fetchOrganizationList()
  watch(
    [() => organization.organizationList, friends],
    ([tree, known]) => (organization.candidates = markRaw(chatContactsOf(tree, known))),
    { immediate: true },
  )
}
