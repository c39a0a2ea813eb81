const edge = 24
const farEnough = 80

/** Calls back after a finger has come from the left edge into the page, more across than down. */
export function onEdgeSwipe(handler: () => void) {
  let start: Touch | undefined
  window.addEventListener(
    'touchstart',
    ({ touches }) => (start = touches.length === 1 && touches[0].clientX < edge ? touches[0] : undefined),
    { passive: true },
  )
  window.addEventListener('touchend', ({ changedTouches: [end] }) => {
    if (!start) return
    const across = end.clientX - start.clientX
    const down = Math.abs(end.clientY - start.clientY)
    start = undefined
    if (across > farEnough && across > 2 * down) handler()
  })
}
