import { computed } from 'vue'
import { isToday } from './formatting/dates'
import { useNow } from './useNow'

/** Changes when a new day begins: "today" on the screen becomes "yesterday". */
export function useToday() {
  const now = useNow(60_000)
  return computed<Date>(former => {
    const date = new Date(now.value)
    return former && isToday(former, date) ? former : date
  })
}
