import type { Directive } from 'vue'

const holdTime = 500
/** How far the finger may move during a press, in px. */
const moveTolerance = 10

interface Press {
  action: () => void
  stop: () => void
}
const presses = new WeakMap<HTMLElement, Press>()

/** Suppresses the click after a long press, even on an element that has opened below the finger. */
function suppressClick(event: Event) {
  event.stopImmediatePropagation()
  event.preventDefault()
  allowClicks()
}
const allowClicks = () => window.removeEventListener('click', suppressClick, true)
/** Ignores the click that follows when the finger on the screen is lifted. */
export function ignoreTap() {
  window.addEventListener('click', suppressClick, true)
  window.addEventListener('pointerdown', allowClicks, { capture: true, once: true })
}

/**
 * `v-long-press="action"` runs the action after half a second, `v-long-press:800` after 800 ms. From half a second
 * on, lifting the finger isn't a tap. A right click also runs the action.
 */
export const vLongPress: Directive<HTMLElement, () => void> = {
  mounted(element, { value, arg }) {
    const press: Press = { action: value, stop() {} }
    presses.set(element, press)
    // iPhones would open their own menu for a picture or link.
    element.style.setProperty('-webkit-touch-callout', 'none')

    // Long lists have many rows, so the other listeners are only added when one is pressed.
    element.addEventListener('pointerdown', ({ clientX: x, clientY: y, pointerType, button }) => {
      press.stop()
      // After a press that was too long for a tap but too short for the action, nothing happens.
      const tooLongForTap = setTimeout(ignoreTap, holdTime)
      // Right clicks use the `contextmenu` event.
      const timer = setTimeout(() => !button && press.action(), Number(arg ?? holdTime))
      const move = ({ clientX, clientY }: PointerEvent) => {
        if (Math.hypot(clientX - x, clientY - y) > moveTolerance) press.stop()
      }
      const ends = ['pointerup', 'pointercancel', 'pointerleave']
      press.stop = () => {
        clearTimeout(tooLongForTap)
        clearTimeout(timer)
        element.removeEventListener('pointermove', move)
        for (const end of ends) element.removeEventListener(end, press.stop)
      }
      element.addEventListener('pointermove', move)
      for (const end of ends) element.addEventListener(end, press.stop)
      // Checked before the right click, which selects a word on macOS.
      const selection = getSelection()
      const isSelected = selection?.type === 'Range' && selection.containsNode(element, true)
      element.oncontextmenu = event => {
        if (pointerType === 'mouse') {
          press.stop()
          // The browser's own menu can copy the selected text.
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
