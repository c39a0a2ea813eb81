import { onScopeDispose, watch, type Ref } from 'vue'

/** Missing in some browsers. There, the router handles the back gesture, see `backActions`. */
const { CloseWatcher } = globalThis as {
  CloseWatcher?: new () => { onclose?: () => void; destroy: () => void }
}

interface Page {
  /** False while another page covers this one. */
  shown: Ref<boolean>
}

/** Everything that close requests can close, the latest last. */
const listeners: { page?: Page; close: () => void }[] = []
/** Popups of covered pages get no close requests: the gesture has to leave the page on top. */
const latestListener = () => listeners.findLast(({ page }) => page?.shown.value !== false)

let watcher: { destroy: () => void } | undefined
/**
 * There is only one watcher at a time, since browsers may close several at once. Each works only once, but a popup with
 * unsaved text may stay open and needs the next one.
 */
function updateWatcher() {
  if (!latestListener()) {
    watcher?.destroy()
    watcher = undefined
  } else if (CloseWatcher && !watcher) {
    const newWatcher = (watcher = new CloseWatcher())
    newWatcher.onclose = () => {
      watcher = undefined
      latestListener()?.close()
      updateWatcher()
    }
  }
}

/**
 * Calls `close` for the Escape key and for Android's back gesture, which then doesn't leave the page. Returns a
 * function that removes the listener.
 */
export function onCloseRequest(close: () => void, page?: Page) {
  const listener = { page, close }
  listeners.push(listener)
  const stopWatching = watch(() => page?.shown.value, updateWatcher, { immediate: true, flush: 'sync' })
  return () => {
    stopWatching()
    if (listeners.includes(listener)) listeners.splice(listeners.indexOf(listener), 1)
    updateWatcher()
  }
}

/** While `isOpen` returns true, Android's back gesture and the Escape key call `close`. */
export function useCloseRequest(isOpen: () => boolean, close: () => void, page?: Page) {
  let removeListener = () => {}
  watch(
    isOpen,
    open => {
      removeListener()
      removeListener = open ? onCloseRequest(close, page) : () => {}
    },
    { immediate: true },
  )
  onScopeDispose(() => removeListener())
}
