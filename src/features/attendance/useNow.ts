import { onScopeDispose, ref } from 'vue'

/** The time, renewed after so many milliseconds. */
export function useNow(step = 1000) {
  const now = ref(Date.now())
  const timer = setInterval(() => (now.value = Date.now()), step)
  onScopeDispose(() => clearInterval(timer))
  return now
}
