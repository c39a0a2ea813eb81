import { computed, ref, shallowRef } from 'vue'
import { withRefusal } from '@/api/refusals'
import { onRefused, onShow } from '../navigation/pageStack'

/**
 * Loads the data of a page, with `loading` and `failed` for its `PageFrame`. `load` returns undefined after a
 * failure. While reloading, the current data stays on the screen, and only the latest response counts.
 *
 * "opened" loads once when the page opens. "shown" loads each time the page is on top, such as after editing, and
 * after a refused change, since somebody else may have changed the record. "asked" only loads when `reload` is
 * called.
 */
export function useLoaded<Value>(
  load: () => Promise<Value | undefined>,
  when: 'opened' | 'shown' | 'asked' = 'opened',
) {
  const value = shallowRef<Value>()
  const failure = ref<boolean | 'gone'>(false)
  let latestRun = 0

  async function reload() {
    const thisRun = ++latestRun
    failure.value = false
    const { answer, refused } = await withRefusal(load).catch(error => {
      console.error(error)
      return { answer: undefined, refused: false }
    })
    if (thisRun !== latestRun) return
    failure.value = answer === undefined && (refused ? 'gone' : true)
    if (answer !== undefined) value.value = answer
  }

  if (when === 'shown') {
    onShow(reload)
    onRefused(reload)
  }
  // Deferred, since `load` may use variables that the page declares later.
  if (when === 'opened') queueMicrotask(reload)

  return {
    value,
    reload,
    loading: computed(() => value.value === undefined && !failure.value),
    /** "gone": the record was deleted, or the user may not see it. */
    failed: computed(() => (failure.value === 'gone' || value.value === undefined) && failure.value),
  }
}
