import { submitForm } from '@/api/idempotency'
import { usePageState } from '@/app/navigation/pageState'
import { randomId } from '@/platform/randomId'

/**
 * For what is written without `useDraft`: saved again with another text, since its answer got lost, it makes no second
 * record. `beginAnew` begins with something new, as each save does that went well.
 */
export function useIdempotentSave(
  /** Tells what is written from all else on its page. */
  name: string,
  { restored = true } = {},
) {
  const { restored: kept, persist } = usePageState<string>(`saved ${name}`)
  let id = (restored && kept) || randomId()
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
