import { computed } from 'vue'
import { useFriends } from './friends'

/** The most characters of a name that the user gives a friend. */
export const maxRemarkLength = 50

/** What the user calls their friends, by chat account. */
export function useRemarkNames() {
  const friends = useFriends()
  return computed(
    () => new Map(friends.value.flatMap(({ userID, remark }) => (remark ? [[userID, remark]] : []))),
  )
}
