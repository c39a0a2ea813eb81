import type { ToastOptions } from 'vant'

/** Loaded at the first touch: when the connection breaks, the code for error messages must already be there. */
const loadVantToasts = () => import('./vantToasts')
globalThis.window?.addEventListener('pointerdown', () => void loadVantToasts(), { once: true })

export type ToastIcon = 'none' | 'success' | 'error' | 'loading'

/** In ms. Toasts with long texts stay longer. */
const readingTimePerCharacter = 80

/** Number of toasts so far. Each replaces the one before. */
let toastCount = 0

export async function sysToast(text: string, icon: ToastIcon = 'none', duration = 1000) {
  const { showToast } = await loadVantToasts()
  toastCount++
  isLoadingShown = false
  // An identical toast would keep the timer of the one before, so durations differ by 1 ms.
  showToast({
    ...toastOptions(icon),
    message: text,
    duration: Math.max(duration, text.length * readingTimePerCharacter) + (toastCount % 2),
  })
}

export const toast = (text: unknown) => void sysToast(String(text), 'none', 2000)

/** Shows `first` and, 1 s later, `second`, unless another toast has appeared in between. */
export async function toastInTurn(first: string, second: string) {
  await sysToast(first, 'none', 2000)
  const firstCount = toastCount
  setTimeout(() => firstCount === toastCount && toast(second), 1000)
}

export const showChatError = (error: unknown) =>
  toast((error as { message?: string } | undefined)?.message || '聊天服务异常，请重试！')

/** Toasts without an icon are above the middle, so that they don't cover dialogs and buttons. */
const toastOptions = (icon: ToastIcon): ToastOptions =>
  icon === 'none' ? { position: 'top' } : { type: icon === 'error' ? 'fail' : icon }

let loadingId = 0
/** Whether the current toast is the loading indicator. `hideLoading` must not close any other. */
let isLoadingShown = false

/** Shows a loading indicator that blocks taps until `hideLoading` or the next toast. */
export async function showLoading(text = '加载中') {
  const thisId = ++loadingId
  const { showLoadingToast } = await loadVantToasts()
  if (thisId !== loadingId) return
  toastCount++
  isLoadingShown = true
  showLoadingToast({ message: text, duration: 0, forbidClick: true })
}

export async function hideLoading() {
  if (!loadingId) return
  loadingId = 0
  // Callers wait for this function, so it doesn't load the toast code without need: offline, that may fail.
  if (!isLoadingShown) return
  const { closeToast } = await loadVantToasts()
  if (!loadingId && isLoadingShown) closeToast()
}
