import type { Directive } from 'vue'

const holdTime = 500
/** How far a finger may slip, in pixels. */
const slack = 10

interface Press {
  action: () => void
  stop: () => void
}
const presses = new WeakMap<HTMLElement, Press>()

/** The finger that lifts after a long press has not tapped: neither here nor on what has opened under it. */
function noTap(event: Event) {
  event.stopImmediatePropagation()
  event.preventDefault()
  heedTaps()
}
const heedTaps = () => window.removeEventListener('click', noTap, true)
/** For whatever is held: lifting the finger, now on the screen, will be no tap. */
export function ignoreTap() {
  window.addEventListener('click', noTap, true)
  window.addEventListener('pointerdown', heedTaps, { capture: true, once: true })
}

/**
 * `v-long-press="action"`: a finger held still for half a second, or `v-long-press:800` for longer. Lifting it after
 * half a second is no tap. A right click does the same.
 */
export const vLongPress: Directive<HTMLElement, () => void> = {
  mounted(element, { value, arg }) {
    const press: Press = { action: value, stop() {} }
    presses.set(element, press)
    // An iPhone would open a menu of its own for a picture or a link in it.
    element.style.setProperty('-webkit-touch-callout', 'none')

    // Long lists have many rows and few presses: the rest is listened for once a finger is down.
    element.addEventListener('pointerdown', ({ clientX: x, clientY: y, pointerType, button }) => {
      press.stop()
      // Whoever holds for longer than a tap, and lets go before the action, wants neither.
      const held = setTimeout(ignoreTap, holdTime)
      // A right click acts by its menu event.
      const timer = setTimeout(() => !button && press.action(), Number(arg ?? holdTime))
      const move = ({ clientX, clientY }: PointerEvent) => {
        if (Math.hypot(clientX - x, clientY - y) > slack) press.stop()
      }
      const ends = ['pointerup', 'pointercancel', 'pointerleave']
      press.stop = () => {
        clearTimeout(held)
        clearTimeout(timer)
        element.removeEventListener('pointermove', move)
        for (const end of ends) element.removeEventListener(end, press.stop)
      }
      element.addEventListener('pointermove', move)
      for (const end of ends) element.addEventListener(end, press.stop)
      // Read here, since a right click selects a word on macOS.
      const selection = getSelection()
      const isSelected = selection?.type === 'Range' && selection.containsNode(element, true)
      element.oncontextmenu = event => {
        if (pointerType === 'mouse') {
          press.stop()
          // The browser's own menu copies the selected text.
          if (isSelected) return
          press.action()
        }
        event.preventDefault()
      }
    })
  },
  updated(element, { value }) {
    presses.get(element)!.action = value
  },
  unmounted: element => presses.get(element)?.stop(),
}
