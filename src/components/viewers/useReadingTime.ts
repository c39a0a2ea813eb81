import { onScopeDispose } from 'vue'
import { useSignedIn } from '@/stores/signedIn'

/**
 * Counts the seconds for which an article is read. `load` brings them to the server with each question for the
 * article, and with a last one when the reader leaves.
 */
export function useReadingTime<Answer>(
  load: (seconds: number, options?: { quiet?: boolean }) => Promise<Answer | undefined>,
) {
  const store = useSignedIn()
  const { token } = store
  let seconds = 0
  let isOpen = false
  const clock = setInterval(() => !document.hidden && seconds++, 1000)

  onScopeDispose(() => {
    clearInterval(clock)
    if (isOpen && seconds && store.token === token) void load(seconds, { quiet: true })
  })

  return async () => {
    const told = seconds
    seconds = 0
    const answer = await load(told)
    isOpen = !!answer
    return answer
  }
}
