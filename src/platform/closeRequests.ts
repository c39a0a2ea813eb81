import { onScopeDispose, watch } from 'vue'

/** Missing in some browsers. There, the router handles the back gesture, see `backActions`. */
const { CloseWatcher } = globalThis as {
  CloseWatcher?: new () => { onclose?: () => void; destroy: () => void }
}

/**
 * Calls `close` for the Escape key and for Android's back gesture, which then doesn't leave the page. Returns a
 * function that removes the listener.
 */
export function onCloseRequest(close: () => void) {
  if (!CloseWatcher) return () => {}
  const watcher = new CloseWatcher()
  watcher.onclose = () => close()
  return () => watcher.destroy()
}

/** While `isOpen` returns true, Android's back gesture and the Escape key call `close`. */
export function useCloseRequest(isOpen: () => boolean, close: () => void) {
  let removeListener = () => {}
  watch(
    isOpen,
    open => {
      removeListener()
      removeListener = open ? onCloseRequest(close) : () => {}
    },
    { immediate: true },
  )
  onScopeDispose(() => removeListener())
}
