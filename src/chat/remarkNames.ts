import { computed } from 'vue'
import { useFriends } from './friends'

export const maxRemarkLength = 50

/** The names that the user gave to friends, by user code. */
export function useRemarkNames() {
  const friends = useFriends()
  return computed(
    () => new Map(friends.value.flatMap(({ userID, remark }) => (remark ? [[userID, remark]] : []))),
  )
}
