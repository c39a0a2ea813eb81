import { onScopeDispose } from 'vue'
import { useSignedIn } from '@/stores/signedIn'

/**
 * Counts for how many seconds an article, post or video is open, also below another page. `load` is called with the
 * time since its last call, and once more when the user leaves. No time is counted after a failure: a refused report
 * makes the page load again, which would never end if each of these requests reported time too.
 */
export function useReadingTime<Answer>(
  load: (seconds: number, options?: { quiet?: boolean }) => Promise<Answer | undefined>,
) {
  const store = useSignedIn()
  const { token } = store
  let seconds = 0
  let isOpen = false
  const clock = setInterval(() => isOpen && !document.hidden && seconds++, 1000)

  onScopeDispose(() => {
    clearInterval(clock)
    if (isOpen && seconds && store.token === token) void load(seconds, { quiet: true })
  })

  return async () => {
    const newSeconds = seconds
    seconds = 0
    const answer = await load(newSeconds)
    isOpen = !!answer
    return answer
  }
}
