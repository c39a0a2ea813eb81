import { reactive } from 'vue'
import { localGet, localSave } from './storage'

/** How much of the window the on-screen keyboard takes, in px. */
export const keyboard = reactive({
  /** Now; 0 while it is down. */
  currentHeight: 0,
  /** When it was last up; 0 as long as this device has shown none. */
  lastHeight: localGet<number>('keyboardHeight') ?? 0,
})

/** When the window loses less height (px), the browser has shown a bar of its own, not the keyboard. */
const smallest = 120
/** The keyboard comes in steps: its height is kept after it has stood still for so long (ms). */
const settling = 200
/** How long the keyboard may take to go once nothing is being written (ms). */
const hiding = 1000

export const isEditingText = () => document.activeElement?.matches('input, textarea, [contenteditable]')

/** Scrolls the line that is being written into view: its field may be higher than the room that is left. */
function showCaret() {
  if (!isEditingText()) return
  const field = document.activeElement as HTMLElement
  const { top, bottom } = lineIn(field)
  field.style.scrollMargin = `${-top}px 0 ${bottom - field.offsetHeight}px`
  field.scrollIntoView({ block: 'nearest' })
  field.style.scrollMargin = ''
}

/** Where that line begins and ends, from the top of the field. */
function lineIn(field: HTMLElement) {
  if (field instanceof HTMLTextAreaElement) return lineInBox(field)
  const selection = getSelection()
  if (field instanceof HTMLInputElement || !selection?.rangeCount)
    return { top: 0, bottom: field.offsetHeight }
  const { focusNode } = selection
  const paragraph = focusNode instanceof Element ? focusNode : focusNode!.parentElement!
  // In an empty paragraph the caret has no place of its own.
  const line = selection.getRangeAt(0).getClientRects()[0] ?? paragraph.getBoundingClientRect()
  const start = field.getBoundingClientRect().top
  return { top: line.top - start, bottom: line.bottom - start }
}

/** A text box tells no place of its caret: a copy that ends there is as high. */
function lineInBox(field: HTMLTextAreaElement) {
  const copy = field.cloneNode() as HTMLTextAreaElement
  copy.value = field.value.slice(0, field.selectionEnd)
  copy.style.height = '0'
  field.after(copy)
  // One that does not grow with its text scrolls by itself.
  const bottom = Math.min(copy.scrollHeight - field.scrollTop, field.offsetHeight)
  copy.remove()
  return { top: bottom - parseFloat(getComputedStyle(field).lineHeight), bottom }
}

/**
 * Follows the keyboard. Most browsers shrink the page for it, and so does the package @capacitor/keyboard in
 * the phones' shells; where it lies over the page instead (Safari), the page is shrunk here.
 */
export function followKeyboard() {
  const view = window.visualViewport
  if (!view || !matchMedia('(pointer: coarse)').matches) return
  const visible = () => Math.round(view.height * view.scale)
  let whole = visible()
  let width = window.innerWidth
  let settled = 0

  view.addEventListener('resize', () => {
    const height = visible()
    const turned = window.innerWidth !== width
    width = window.innerWidth
    whole = turned || (!keyboard.currentHeight && !isEditingText()) ? height : Math.max(whole, height)
    keyboard.currentHeight = whole - height > smallest ? whole - height : 0
    keyboard.lastHeight ||= keyboard.currentHeight

    clearTimeout(settled)
    if (keyboard.currentHeight) settled = window.setTimeout(remember, settling)

    const isCovered = document.documentElement.clientHeight - height > smallest
    document.body.style.height = isCovered ? `${height}px` : ''
    if (isCovered) window.scrollTo(0, 0)
    // Once the page has its new height. iPhones leave the field where it was: behind the keyboard.
    if (keyboard.currentHeight || turned) requestAnimationFrame(showCaret)
  })

  // On a split screen the window loses height while a field has the focus, and no keyboard gives it back.
  document.addEventListener('focusout', () => {
    setTimeout(() => {
      if (isEditingText()) return
      whole = visible()
      keyboard.currentHeight = 0
    }, hiding)
  })

  function remember() {
    keyboard.lastHeight = keyboard.currentHeight
    localSave('keyboardHeight', keyboard.lastHeight)
  }
}
