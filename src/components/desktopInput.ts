import { ignoreTap } from './longPress'

/** Widgets that are dragged. Elsewhere, moving the mouse selects text. */
const draggable = '.van-picker-column, .van-swipe, .van-swipe-cell, .van-slider, .van-floating-bubble'
/** Maps, charts and editors handle the mouse themselves: with touch events too they would react twice, or wrongly. */
const mouseAware = '.leaflet-container, [_echarts_instance_], .ProseMirror'
/** How far the mouse may move during a click, in pixels. */
const clickTolerance = 5

/** Sends touch events for the mouse: Vant's widgets listen only to those. */
function emulateTouch() {
  let start: PointerEvent | undefined
  let widget: Element | null
  let isDrag = false

  /** Returns whether a widget has handled the event. */
  function dispatch(type: string, { clientX, clientY }: PointerEvent) {
    const touches = [{ clientX, clientY }]
    const event = new Event(type, { bubbles: true, cancelable: true })
    Object.assign(event, { touches: type === 'touchend' ? [] : touches, changedTouches: touches })
    return !start!.target!.dispatchEvent(event)
  }
  function onDown(event: PointerEvent) {
    const target = event.target as Element
    if (event.pointerType !== 'mouse' || event.button || target.closest(mouseAware)) return
    start = event
    widget = target.closest(draggable)
    isDrag = false
    // The button that clears a text field must not take the field's focus.
    if (dispatch('touchstart', event)) window.addEventListener('mousedown', prevent, { once: true })
  }
  function onMove(event: PointerEvent) {
    // After Ctrl + click, macOS doesn't report that the button is released.
    if (!start || !widget || !event.buttons) return
    isDrag ||= Math.hypot(event.clientX - start.clientX, event.clientY - start.clientY) > clickTolerance
    if (!isDrag || !dispatch('touchmove', event)) return
    getSelection()?.empty()
    ignoreTap()
  }
  function onUp(event: PointerEvent) {
    // As on a touch screen, a touch that a widget has handled causes no click.
    if (start && dispatch('touchend', event)) ignoreTap()
    start = undefined
  }
  const prevent = (event: Event) => event.preventDefault()

  window.addEventListener('pointerdown', onDown, { capture: true })
  window.addEventListener('pointermove', onMove)
  window.addEventListener('pointerup', onUp, { capture: true })
  window.addEventListener('pointercancel', onUp)
  // Otherwise browsers would drag pictures.
  window.addEventListener('dragstart', event => start && widget && prevent(event))
}

/** How far the mouse wheel turns for one option of a picker, in pixels. */
const optionDistance = 44

/** Lets the mouse wheel turn pickers, and scroll wide content sideways, such as a row of tabs. */
function handleWheel() {
  let distance = 0
  function turnPicker(column: Element, deltaY: number) {
    distance += deltaY
    if (Math.abs(distance) < optionDistance) return
    const selected = column.querySelector('.van-picker-column__item--selected')
    const next = distance > 0 ? selected?.nextElementSibling : selected?.previousElementSibling
    distance = 0
    ;(next as HTMLElement | null)?.click()
  }
  /** Returns the sideways scrolling row around an element, unless the element or a parent scrolls vertically. */
  function rowAround(element: Element | null) {
    let row: Element | undefined
    for (; element; element = element.parentElement) {
      const { overflowX, overflowY } = getComputedStyle(element)
      // Excludes the pager of the main tabs, which is almost as high as the window.
      const isLow = element.clientHeight < window.innerHeight * 0.75
      if (isLow && overflowX === 'auto' && element.scrollWidth > element.clientWidth) row ??= element
      else if (overflowY === 'auto' && element.scrollHeight > element.clientHeight) return
    }
    return row
  }
  window.addEventListener(
    'wheel',
    ({ target, deltaX, deltaY, ctrlKey }) => {
      // Ctrl + wheel zooms.
      if (ctrlKey) return
      const column = (target as Element).closest('.van-picker-column')
      if (column) turnPicker(column, deltaY)
      else if (!deltaX) rowAround(target as Element)?.scrollBy(deltaY, 0)
    },
    { passive: true },
  )
}

/** Vant's checkboxes, radio buttons and switches react only to clicks. */
function handleSpaceBar() {
  window.addEventListener('keydown', event => {
    const target = event.target as HTMLElement
    if (event.key !== ' ' || !target.matches('div[role=radio], div[role=checkbox], div[role=switch]')) return
    event.preventDefault()
    target.click()
  })
}

/** Makes widgets for touch screens usable with a mouse and a keyboard. */
export function supportDesktopInput() {
  emulateTouch()
  handleWheel()
  handleSpaceBar()
}
