import { computed } from 'vue'
import { isToday } from './formatting/dates'
import { useNow } from './useNow'

/**
 * The current date, updated at midnight, so that "today" on the screen becomes "yesterday". Chats use the phone's
 * midnight: `useToday(toPhoneClock)`.
 */
export function useToday(toClock = (date: Date) => Number(date)) {
  const now = useNow(60_000)
  return computed<Date>(previous => {
    const date = new Date(now.value)
    return previous && isToday(toClock(previous), toClock(date)) ? previous : date
  })
}
