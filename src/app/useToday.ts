import { computed } from 'vue'
import { isToday } from './formatting/dates'
import { useNow } from './useNow'

/** The current date, updated at midnight, so that "today" on the screen becomes "yesterday". */
export function useToday() {
  const now = useNow(60_000)
  return computed<Date>(previous => {
    const date = new Date(now.value)
    return previous && isToday(previous, date) ? previous : date
  })
}
