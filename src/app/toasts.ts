import type { ToastOptions } from 'vant'

/** The code that draws notices loads at the first touch: without a connection it could not be loaded any more. */
const toasts = () => import('./vantToasts')
globalThis.window?.addEventListener('pointerdown', () => void toasts(), { once: true })

/** The icons a notice can carry; "none" is text alone. */
export type ToastIcon = 'none' | 'success' | 'error' | 'loading'

/** Milliseconds for each character: a long notice stays until it is read. */
const readingTime = 80

/** How many notices have shown. Each takes the place of the one before. */
let shown = 0

export async function sysToast(text: string, icon: ToastIcon = 'none', duration = 1000) {
  const { showToast } = await toasts()
  shown++
  covering = false
  // A notice that equals the one before would go when that one's time is up; 1 ms more makes them differ.
  showToast({
    ...look(icon),
    message: text,
    duration: Math.max(duration, text.length * readingTime) + (shown % 2),
  })
}

/** A short notice. */
export const toast = (text: unknown) => void sysToast(String(text), 'none', 2000)

/** Shows one notice, and a second later the other, unless something else shows by then. */
export async function toastInTurn(first: string, second: string) {
  await sysToast(first, 'none', 2000)
  const standing = shown
  setTimeout(() => standing === shown && toast(second), 1000)
}

/** Shows the text of a refusal by the chat service. */
export const showChatError = (error: unknown) =>
  toast((error as { message?: string } | undefined)?.message || '聊天服务异常，请重试！')

/** Words alone stand above the middle, where dialogs and the buttons of empty pages are. */
const look = (icon: ToastIcon): ToastOptions =>
  icon === 'none' ? { position: 'top' } : { type: icon === 'error' ? 'fail' : icon }

let loading = 0
/** The loading indicator shows. `hideLoading` leaves a notice alone that has taken its place. */
let covering = false

/** Covers the page until `hideLoading`. */
export async function showLoading(text = '加载中') {
  const mine = ++loading
  const { showLoadingToast } = await toasts()
  if (mine !== loading) return
  shown++
  covering = true
  showLoadingToast({ message: text, duration: 0, forbidClick: true })
}

export async function hideLoading() {
  if (!loading) return
  loading = 0
  // Whoever waits for this goes on, also where the code that draws notices got lost on the way.
  if (!covering) return
  const { closeToast } = await toasts()
  if (!loading && covering) closeToast()
}
