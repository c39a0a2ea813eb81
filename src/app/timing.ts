export const wait = (milliseconds: number) => new Promise<void>(resolve => setTimeout(resolve, milliseconds))

/** Lets pending events run first. Browsers have no `setImmediate`, but `setTimeout` does nearly the same. */
const nextTask = () =>
  new Promise<void>(resolve =>
    typeof setImmediate === 'function' ? setImmediate(resolve) : setTimeout(resolve),
  )

let lastBreak = 0
/** Long tasks that run at the same time yield one after the other, so that events are handled after each. */
let breakQueue = Promise.resolve()
/**
 * Call this often in long work. It yields to the event loop if nothing else could run for `maxBlockTime` ms, so that
 * pages react to taps, and the server to requests.
 */
export async function yieldIfNeeded(maxBlockTime = 10) {
  if (performance.now() - lastBreak < maxBlockTime) return
  breakQueue = breakQueue.then(nextTask)
  await breakQueue
  lastBreak = performance.now()
}

type Action<Args extends unknown[]> = (...args: Args) => unknown

/**
 * Runs `action` at most once per `wait` ms: at once and, if there were more calls, again at the end of that time with
 * the latest arguments. Without `immediate`, the first run also waits.
 */
export function throttle<Args extends unknown[]>(action: Action<Args>, wait = 500, immediate = true) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let latestArgs: Args | undefined
  function next() {
    const args = latestArgs
    latestArgs = undefined
    timer = args && setTimeout(next, wait)
    if (args) action(...args)
  }
  return (...args: Args) => {
    if (timer || !immediate) latestArgs = args
    else action(...args)
    timer ??= setTimeout(next, wait)
  }
}

export function debounce<Args extends unknown[]>(action: Action<Args>, wait = 500) {
  let timer: ReturnType<typeof setTimeout> | undefined
  return (...args: Args) => {
    clearTimeout(timer)
    timer = setTimeout(() => action(...args), wait)
  }
}

/** Calls `run` when the phone is idle, after 10 s at the latest. Without browser support, after 1.5 s. */
export const whenIdle = (run: () => unknown) =>
  'requestIdleCallback' in window ? requestIdleCallback(run, { timeout: 10_000 }) : setTimeout(run, 1500)
