import { computed } from 'vue'
import { nodeOfId } from '@/app/people/organization'
import { useFriends } from '@/chat/friends'
import { useOrganizationStore } from '@/stores/organization'
import type { VisibilityChoice } from './visibility'

/** Names of the chosen people. Friends have the user's own name for them, if any. */
export function useChosenNames(choice: () => VisibilityChoice) {
  const organization = useOrganizationStore()
  const friends = useFriends()
  return computed(() => {
    const { friendsUserList, companyUserList } = choice()
    const chosen = new Set(friendsUserList)
    return {
      friends: friends.value
        .filter(({ userID }) => chosen.has(userID))
        .map(({ remark, profile }) => remark || profile.nick)
        .join(),
      colleagues: companyUserList
        .flatMap(id => nodeOfId(organization.organizationList, id)?.name ?? [])
        .join(),
    }
  })
}
