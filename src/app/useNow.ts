import { ref, toRef } from 'vue'
import { isForeground, onForeground } from '@/platform/network'
import { usePage } from './navigation/pageStack'

const isAppVisible = ref(isForeground())
onForeground(front => (isAppVisible.value = front))

/** Updates the components that show the time, at each full `step`. Stops when no component reads the time any more. */
class SharedTimer {
  private readonly updates = ref(0)
  private timer?: ReturnType<typeof setTimeout>

  constructor(private readonly step: number) {}

  subscribe() {
    void this.updates.value
    this.timer ??= setTimeout(
      () => {
        this.timer = undefined
        this.updates.value++
      },
      this.step - (Date.now() % this.step),
    )
  }
}

const timers = new Map<number, SharedTimer>()

/**
 * The current time, updated at each full `step` in ms. Components with the same `step` share one timer. The timer
 * stops while the app or page is hidden or the time isn't shown. Afterwards, the time is up to date at once. In long
 * lists, give the rows `content-visibility: auto`: this makes 300 countdowns five times cheaper.
 */
export function useNow(step = 1000, clock = Date.now) {
  const timer = timers.get(step) ?? new SharedTimer(step)
  timers.set(step, timer)
  const page = usePage()
  return toRef(() => {
    if (isAppVisible.value && page?.shown.value !== false) timer.subscribe()
    return clock()
  })
}
