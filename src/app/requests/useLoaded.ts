import { computed, ref, shallowRef } from 'vue'
import { withRefusal } from '@/api/refusals'
import { onRefused, onShow } from '../navigation/pageStack'

/**
 * What a page loads as a whole, for the `loading` and `failed` of its `PageFrame`. `load` yields nothing after
 * a failure. While it loads again, what shows stays; an answer that a newer question has overtaken is dropped.
 *
 * It loads when the page has "opened"; when it is "shown", also each time it comes back to the top, as from a form that
 * changes the record, and after a refused change: somebody else may have been faster. Or only when "asked", by `reload`.
 */
export function useLoaded<Value>(
  load: () => Promise<Value | undefined>,
  when: 'opened' | 'shown' | 'asked' = 'opened',
) {
  const value = shallowRef<Value>()
  const missed = ref<boolean | 'gone'>(false)
  let run = 0

  async function reload() {
    const mine = ++run
    missed.value = false
    const { answer, refused } = await withRefusal(load).catch(error => {
      console.error(error)
      return { answer: undefined, refused: false }
    })
    if (mine !== run) return
    missed.value = answer === undefined && (refused ? 'gone' : true)
    if (answer !== undefined) value.value = answer
  }

  if (when === 'shown') {
    onShow(reload)
    onRefused(reload)
  }
  // `load` may need what the page has further down.
  if (when === 'opened') queueMicrotask(reload)

  return {
    value,
    reload,
    loading: computed(() => value.value === undefined && !missed.value),
    /** "gone": the record is no more, or not for this user. */
    failed: computed(() => (missed.value === 'gone' || value.value === undefined) && missed.value),
  }
}
