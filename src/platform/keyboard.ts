import { reactive } from 'vue'
import { localGet, localSave } from './storage'

/** Height of the on-screen keyboard, in px. */
export const keyboard = reactive({
  /** 0 while the keyboard is hidden. */
  currentHeight: 0,
  /** Height when it was last shown; 0 if this device has never shown one. */
  lastHeight: localGet<number>('keyboardHeight') ?? 0,
})

/** In px. If the window shrinks by less, the browser has shown a toolbar, not the keyboard. */
const minKeyboardHeight = 120
/** The keyboard opens in steps. Its height is stored after it hasn't changed for this long, in ms. */
const settleDelay = 200
/** How long the keyboard may take to close after an input has lost the focus, in ms. */
const closeTimeout = 1000

export const isEditingText = () => document.activeElement?.matches('input, textarea, [contenteditable]')

/** Scrolls the line with the caret into view. The input may be taller than the visible part of the page. */
function scrollToCaret() {
  if (!isEditingText()) return
  const field = document.activeElement as HTMLElement
  const { top, bottom } = caretLine(field)
  field.style.scrollMargin = `${-top}px 0 ${bottom - field.offsetHeight}px`
  field.scrollIntoView({ block: 'nearest' })
  field.style.scrollMargin = ''
}

/** Top and bottom of the line with the caret, relative to the input. */
function caretLine(field: HTMLElement) {
  if (field instanceof HTMLTextAreaElement) return caretLineInTextarea(field)
  const selection = getSelection()
  if (field instanceof HTMLInputElement || !selection?.rangeCount)
    return { top: 0, bottom: field.offsetHeight }
  const { focusNode } = selection
  const paragraph = focusNode instanceof Element ? focusNode : focusNode!.parentElement!
  // The caret has no position in an empty paragraph.
  const line = selection.getRangeAt(0).getClientRects()[0] ?? paragraph.getBoundingClientRect()
  const start = field.getBoundingClientRect().top
  return { top: line.top - start, bottom: line.bottom - start }
}

/** Browsers don't tell the caret's position in a textarea, so this measures a copy with the text before the caret. */
function caretLineInTextarea(field: HTMLTextAreaElement) {
  const copy = field.cloneNode() as HTMLTextAreaElement
  copy.value = field.value.slice(0, field.selectionEnd)
  copy.style.height = '0'
  field.after(copy)
  // A textarea with a fixed height may have scrolled.
  const bottom = Math.min(copy.scrollHeight - field.scrollTop, field.offsetHeight)
  copy.remove()
  return { top: bottom - parseFloat(getComputedStyle(field).lineHeight), bottom }
}

/**
 * Tracks the keyboard's height. Most browsers shrink the page when it opens, and @capacitor/keyboard does so in the
 * apps. Safari doesn't, so there this function shrinks the page.
 */
export function followKeyboard() {
  const view = window.visualViewport
  if (!view || !matchMedia('(pointer: coarse)').matches) return
  const visibleHeight = () => Math.round(view.height * view.scale)
  let fullHeight = visibleHeight()
  let width = window.innerWidth
  let settleTimer = 0

  view.addEventListener('resize', () => {
    const height = visibleHeight()
    const isRotated = window.innerWidth !== width
    width = window.innerWidth
    fullHeight =
      isRotated || (!keyboard.currentHeight && !isEditingText()) ? height : Math.max(fullHeight, height)
    keyboard.currentHeight = fullHeight - height > minKeyboardHeight ? fullHeight - height : 0
    keyboard.lastHeight ||= keyboard.currentHeight

    clearTimeout(settleTimer)
    if (keyboard.currentHeight) settleTimer = window.setTimeout(storeHeight, settleDelay)

    const isCovered = document.documentElement.clientHeight - height > minKeyboardHeight
    document.body.style.height = isCovered ? `${height}px` : ''
    if (isCovered) window.scrollTo(0, 0)
    // Scrolls after the page has its new height, since iPhones leave the input behind the keyboard.
    if (keyboard.currentHeight || isRotated) requestAnimationFrame(scrollToCaret)
  })

  // If the window is still small after an input has lost the focus, a split screen has shrunk it, not the keyboard.
  document.addEventListener('focusout', () => {
    setTimeout(() => {
      if (isEditingText()) return
      fullHeight = visibleHeight()
      keyboard.currentHeight = 0
    }, closeTimeout)
  })

  function storeHeight() {
    keyboard.lastHeight = keyboard.currentHeight
    localSave('keyboardHeight', keyboard.lastHeight)
  }
}
