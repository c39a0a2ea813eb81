import { asForm } from '@/api/repeats'
import { useKept } from '@/app/kept'
import { randomId } from '@/platform/randomId'

/**
 * For what is written without `useDraft`: saved again with another text, since its answer got lost, it makes no second
 * record. `beginAnew` begins with something new, as each save does that went well.
 */
export function useSavedOnce(
  /** Tells what is written from all else on its page. */
  name: string,
  { restored = true } = {},
) {
  const { kept, keep } = useKept<string>(`saved ${name}`)
  let id = (restored && kept) || randomId()
  function beginAnew() {
    id = randomId()
    keep(id)
  }
  async function send<Answer>(save: () => Answer | Promise<Answer>) {
    keep(id)
    const answer = await asForm(id, async () => save())
    if (answer) beginAnew()
    return answer
  }
  return { send, beginAnew }
}
