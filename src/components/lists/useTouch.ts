import { onScopeDispose, ref } from 'vue'

/** How long after a touch the browser may still look for the element that was tapped, in ms. */
const tapTimeout = 100
/** The page isn't always told that a touch has ended. This is longer than any tap, in ms. */
const touchTimeout = 10_000

/** Tells whether a finger is on a list, or has just left it. No row should move then: the tap would hit another one. */
export function useTouch() {
  const isTouched = ref(false)
  let timer = 0

  function endAfter(delay: number) {
    clearTimeout(timer)
    timer = window.setTimeout(() => (isTouched.value = false), delay)
  }
  const onTouchEnd = () => endAfter(tapTimeout)
  function onTouchStart({ target }: Event) {
    isTouched.value = true
    endAfter(touchTimeout)
    // The touched element may be removed in the meantime, and then the list would not receive these events.
    for (const end of ['touchend', 'touchcancel']) target!.addEventListener(end, onTouchEnd, { once: true })
  }
  onScopeDispose(() => clearTimeout(timer))

  return { isTouched, onTouchStart }
}
