/** Calls back at an event of the window. Gives the function that ends it. */
const onWindow = (event: string) => (handler: () => void) => {
  window.addEventListener(event, handler)
  return () => window.removeEventListener(event, handler)
}

/** The phone has found a network again. */
export const onOnline = onWindow('online')
/** The phone has lost its last network. */
export const onOffline = onWindow('offline')

/** A browser that says yes may still have no way to the server. */
export const hasNetwork = () => globalThis.navigator?.onLine !== false

export const isForeground = () => document.visibilityState === 'visible'

/** Calls back when the app comes to the front (true) or leaves it (false). */
export function onForeground(handler: (front: boolean) => void) {
  const tell = () => handler(isForeground())
  document.addEventListener('visibilitychange', tell)
  return () => document.removeEventListener('visibilitychange', tell)
}
