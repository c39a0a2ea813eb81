import { onScopeDispose, watch } from 'vue'

/** Some browsers lack it: their back gesture leaves the page at once. */
const { CloseWatcher } = globalThis as {
  CloseWatcher?: new () => { onclose?: () => void; destroy: () => void }
}

/**
 * Android's back gesture in a browser closes what lies over the page, and only then leaves the page; so does the
 * escape key. Yields the function that ends it.
 */
export function onCloseRequest(close: () => void) {
  if (!CloseWatcher) return () => {}
  const watcher = new CloseWatcher()
  watcher.onclose = () => close()
  return () => watcher.destroy()
}

/** Calls `close` at Android's back gesture or the escape key, while `isOpen`. */
export function useCloseRequest(isOpen: () => boolean, close: () => void) {
  let end = () => {}
  watch(
    isOpen,
    open => {
      end()
      end = open ? onCloseRequest(close) : () => {}
    },
    { immediate: true },
  )
  onScopeDispose(() => end())
}
