const edgeWidth = 24
const minDistance = 80

/** Calls `handler` after a mostly horizontal swipe from the left edge. */
export function onEdgeSwipe(handler: () => void) {
  let start: Touch | undefined
  window.addEventListener(
    'touchstart',
    ({ touches }) =>
      (start = touches.length === 1 && touches[0].clientX < edgeWidth ? touches[0] : undefined),
    { passive: true },
  )
  window.addEventListener('touchend', ({ changedTouches: [end] }) => {
    if (!start) return
    const across = end.clientX - start.clientX
    const down = Math.abs(end.clientY - start.clientY)
    start = undefined
    if (across > minDistance && across > 2 * down) handler()
  })
}
