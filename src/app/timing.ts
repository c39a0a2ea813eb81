export const wait = (milliseconds: number) => new Promise<void>(resolve => setTimeout(resolve, milliseconds))

/** Lets waiting events run first. Browsers have no `setImmediate`, but their timers do nearly the same. */
const nextTask = () =>
  new Promise<void>(resolve =>
    typeof setImmediate === 'function' ? setImmediate(resolve) : setTimeout(resolve),
  )

let lastBreak = 0
/** Tasks that run at the same time queue for their breaks, so that each gets one of its own. */
let breaks = Promise.resolve()
/**
 * Call this often in long work. It yields to the event loop if nothing else could run for `maxBlockTime`
 * milliseconds: pages can then react to taps, and the server to requests.
 */
export async function yieldIfNeeded(maxBlockTime = 10) {
  if (performance.now() - lastBreak < maxBlockTime) return
  breaks = breaks.then(nextTask)
  await breaks
  lastBreak = performance.now()
}

type Action<Args extends unknown[]> = (...args: Args) => unknown

/**
 * Runs at most once per `wait` milliseconds: at once, and again at the end of the window with the latest arguments
 * when there were more calls. Without `immediate` the first run waits for that end too.
 */
export function throttle<Args extends unknown[]>(action: Action<Args>, wait = 500, immediate = true) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let waiting: Args | undefined
  function next() {
    const args = waiting
    waiting = undefined
    timer = args && setTimeout(next, wait)
    if (args) action(...args)
  }
  return (...args: Args) => {
    if (timer || !immediate) waiting = args
    else action(...args)
    timer ??= setTimeout(next, wait)
  }
}

/** Runs once after a burst of calls, with the arguments of the last. */
export function debounce<Args extends unknown[]>(action: Action<Args>, wait = 500) {
  let timer: ReturnType<typeof setTimeout> | undefined
  return (...args: Args) => {
    clearTimeout(timer)
    timer = setTimeout(() => action(...args), wait)
  }
}

/**
 * Runs once the phone has nothing else to do, after 10 s in any case: slow ones are always busy. Some systems can't
 * tell: there it is a little later.
 */
export const whenIdle = (run: () => unknown) =>
  'requestIdleCallback' in window ? requestIdleCallback(run, { timeout: 10_000 }) : setTimeout(run, 1500)
