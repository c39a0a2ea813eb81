/** Calls back when the connection is there again. Gives the function that ends it. */
export function onOnline(handler: () => void) {
  window.addEventListener('online', handler)
  return () => window.removeEventListener('online', handler)
}

export const isForeground = () => document.visibilityState === 'visible'

/** Calls back when the app comes to the front (true) or leaves it (false). */
export function onForeground(handler: (front: boolean) => void) {
  const tell = () => handler(isForeground())
  document.addEventListener('visibilitychange', tell)
  return () => document.removeEventListener('visibilitychange', tell)
}
