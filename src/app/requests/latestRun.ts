import { ref } from 'vue'

/**
 * For requests that depend on the user's latest choice. `action` has to call `isLatest` after each response and stop
 * if a newer run has begun. `settled` waits until no run is in progress.
 */
export function useLatestRun(action: (isLatest: () => boolean) => Promise<unknown>) {
  const running = ref(false)
  let latestRun = 0
  let latestPromise: Promise<void> | undefined

  function run() {
    const thisRun = ++latestRun
    const isLatest = () => thisRun === latestRun
    running.value = true
    latestPromise = action(isLatest).then(() => {
      if (isLatest()) running.value = false
    })
    return latestPromise
  }

  async function settled() {
    while (running.value) await latestPromise
  }

  return { running, run, settled }
}
