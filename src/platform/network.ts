/** Returns a function that listens to a window event. Its result is a function that removes the listener. */
const windowListener = (event: string) => (handler: () => void) => {
  window.addEventListener(event, handler)
  return () => window.removeEventListener(event, handler)
}

/** Calls the handler when the phone has a network again. */
export const onOnline = windowListener('online')
/** Calls the handler when the phone has lost its last network. */
export const onOffline = windowListener('offline')

/** Even if this is true, the server may be unreachable. */
export const hasNetwork = () => globalThis.navigator?.onLine !== false

export const isForeground = () => document.visibilityState === 'visible'

/** Calls `handler` when the app comes to the foreground (true) or leaves it (false). */
export function onForeground(handler: (front: boolean) => void) {
  const report = () => handler(isForeground())
  document.addEventListener('visibilitychange', report)
  return () => document.removeEventListener('visibilitychange', report)
}
