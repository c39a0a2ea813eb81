import { onScopeDispose, shallowRef } from 'vue'
import { isToday } from '@/app/dates'

/** Changes when a new day begins: "today" on the screen becomes "yesterday". */
export function useToday() {
  const today = shallowRef(new Date())
  const timer = setInterval(() => {
    if (!isToday(today.value)) today.value = new Date()
  }, 60_000)
  onScopeDispose(() => clearInterval(timer))
  return today
}
