import type { ToastOptions } from 'vant'

/** Notices are drawn by a part of the app that loads with the first touch: without a line it would be too late. */
const toasts = () => import('./toasts')
globalThis.window?.addEventListener('pointerdown', () => void toasts(), { once: true })

/** The icons a notice can carry; "none" is text alone. */
export type NoticeIcon = 'none' | 'success' | 'error' | 'loading'

/** Counts what shows: each takes the place of the one before. */
let shown = 0

export async function sysToast(text: string, icon: NoticeIcon = 'none', duration = 1000) {
  const { showToast } = await toasts()
  shown++
  covering = false
  // The same notice once more would not begin its time anew: a millisecond makes it another.
  showToast({ ...look(icon), message: text, duration: duration + (shown % 2) })
}

/** A short notice. */
export const $t = (text: unknown) => void sysToast(String(text), 'none', 2000)

/** Two notices of one event. Whatever else shows meanwhile spares the user the second. */
export async function showInTurn(first: string, second: string) {
  await sysToast(first, 'none', 2000)
  const standing = shown
  setTimeout(() => standing === shown && $t(second), 1000)
}

/** Tells what the chat service refused. */
export const timErrorForamt = (error: unknown) =>
  $t((error as { message?: string } | undefined)?.message || '聊天服务异常，请重试！')

const look = (icon: NoticeIcon): ToastOptions =>
  icon === 'none' ? {} : { type: icon === 'error' ? 'fail' : icon }

let loading = 0
/** A notice that has taken the place of the loading indicator is not closed with it. */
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
  const { closeToast } = await toasts()
  if (!loading && covering) closeToast()
}
