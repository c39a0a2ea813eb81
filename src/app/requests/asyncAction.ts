import { ref } from 'vue'

/** Prevents double submission: calls are ignored while the action is running. */
export function useAsyncAction<Args extends unknown[]>(action: (...args: Args) => Promise<unknown>) {
  const running = ref(false)
  async function run(...args: Args) {
    if (running.value) return
    running.value = true
    try {
      await action(...args)
    } finally {
      running.value = false
    }
  }
  return { running, run }
}
