export const wait = (milliseconds: number) => new Promise<void>(resolve => setTimeout(resolve, milliseconds))

/** Lets what has come meanwhile go first. Browsers have no `setImmediate`; their timers do nearly the same. */
const pause = () =>
  new Promise<void>(resolve =>
    typeof setImmediate === 'function' ? setImmediate(resolve) : setTimeout(resolve),
  )

/** Since when there was no break. */
let workStart = 0
/** Whoever works at the same time goes on one after the other, each after a break of its own. */
let breaks = Promise.resolve()
/** Between the steps of long work: every few milliseconds it lets a page answer taps, and the server requests. */
export async function breathe(longest = 10) {
  if (performance.now() - workStart < longest) return
  breaks = breaks.then(pause)
  await breaks
  workStart = performance.now()
}

type Action<Args extends unknown[]> = (...args: Args) => unknown

/**
 * Runs at most once per `wait` milliseconds: at once, and again at the end of the window with the latest
 * arguments when there were more calls. Without `immediate` the first run waits for that end too.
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
