import { ref } from 'vue'

/**
 * For questions to the server that follow what the user picks: only the latest counts. After each answer the action
 * asks `isLatest`, and ends when a newer run has overtaken it. `settled` waits until no run is under way.
 */
export function useLatestRun(action: (isLatest: () => boolean) => Promise<unknown>) {
  const running = ref(false)
  let runs = 0
  let latest: Promise<void> | undefined

  function run() {
    const mine = ++runs
    const isLatest = () => mine === runs
    running.value = true
    latest = action(isLatest).then(() => {
      if (isLatest()) running.value = false
    })
    return latest
  }

  async function settled() {
    while (running.value) await latest
  }

  return { running, run, settled }
}
