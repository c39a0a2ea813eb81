import type { Directive } from 'vue'

const holdTime = 500
/** How far a finger may slip, in pixels. */
const slack = 10

interface Press {
  action: () => void
  stop: () => void
}
const presses = new WeakMap<HTMLElement, Press>()

/** `v-long-press="action"`: a finger held still for half a second, or `v-long-press:2000` for two. Lifting it then is no tap. */
export const vLongPress: Directive<HTMLElement, () => void> = {
  mounted(element, { value, arg }) {
    let timer: ReturnType<typeof setTimeout> | undefined
    let from = { x: 0, y: 0 }
    let held = false
    const press: Press = { action: value, stop: () => clearTimeout(timer) }
    presses.set(element, press)

    element.addEventListener('pointerdown', ({ clientX: x, clientY: y }) => {
      from = { x, y }
      held = false
      clearTimeout(timer)
      timer = setTimeout(
        () => {
          held = true
          press.action()
        },
        Number(arg ?? holdTime),
      )
    })
    element.addEventListener('pointermove', ({ clientX, clientY }) => {
      if (Math.hypot(clientX - from.x, clientY - from.y) > slack) press.stop()
    })
    for (const end of ['pointerup', 'pointercancel', 'pointerleave'])
      element.addEventListener(end, press.stop)
    element.addEventListener('contextmenu', event => event.preventDefault())
    element.addEventListener(
      'click',
      event => {
        if (held) event.stopImmediatePropagation()
        held = false
      },
      true,
    )
  },
  updated(element, { value }) {
    presses.get(element)!.action = value
  },
  unmounted: element => presses.get(element)?.stop(),
}
