import { ref } from 'vue'

/** One tap, one run: further calls do nothing until the action has ended. */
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
