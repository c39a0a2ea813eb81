import { computed, ref, shallowRef } from 'vue'

/**
 * What a page loads as a whole, for the `loading` and `failed` of its `PageFrame`. `load` yields nothing after
 * a failure. While it loads again, what shows stays; an answer that a newer question has overtaken is dropped.
 */
export function useLoaded<Value>(load: () => Promise<Value | undefined>) {
  const value = shallowRef<Value>()
  const missed = ref(false)
  let run = 0

  async function reload() {
    const mine = ++run
    missed.value = false
    const answer = await load().catch(error => void console.error(error))
    if (mine !== run) return
    missed.value = answer === undefined
    if (answer !== undefined) value.value = answer
  }

  return {
    value,
    reload,
    loading: computed(() => value.value === undefined && !missed.value),
    failed: computed(() => value.value === undefined && missed.value),
  }
}
