import { computed, ref } from 'vue'
import { useLoaded } from '@/app/requests/useLoaded'
import { askChat } from '@/chat/askChat'
import { friendName } from './friends'

/** The user's friends for a `PeoplePickerPage`, with those in `start` initially selected. */
export function useFriendChoice(start: readonly string[] = []) {
  const {
    value: friends,
    loading,
    failed,
    reload,
  } = useLoaded(async () => (await askChat(client => client.getFriendList()))?.data)

  const people = computed(() =>
    friends.value?.map(friend => ({
      id: friend.userID,
      name: friendName(friend),
      ownName: friend.profile.nick,
      avatar: friend.profile.avatar,
    })),
  )
  const ticked = ref(start)
  const chosen = computed(() => (friends.value ?? []).filter(({ userID }) => ticked.value.includes(userID)))
  return { people, ticked, chosen, loading, failed, reload }
}
