import { submitForm } from '@/api/idempotency'
import { usePageState } from '@/app/navigation/pageState'
import { randomId } from '@/platform/randomId'

/**
 * For forms without `useDraft`: if a response is lost and the user saves again, even with changes, there is still
 * only one record. After `reset` or a successful save, the next save creates another one.
 */
export function useIdempotentSave(
  /** Tells the form apart from others on its page. */
  name: string,
  { restored = true } = {},
) {
  const { restored: storedId, persist } = usePageState<string>(`saved ${name}`)
  let id = (restored && storedId) || randomId()
  function reset() {
    id = randomId()
    persist(id)
  }
  async function send<Answer>(save: () => Answer | Promise<Answer>) {
    persist(id)
    const answer = await submitForm(id, async () => save())
    if (answer) reset()
    return answer
  }
  return { send, reset }
}
