import { h, render, type Component } from 'vue'
import { onCloseRequest } from '@/platform/closeRequests'
import { topPage } from './pageStack'

/** The next back action calls `close` instead of leaving the page. Returns a function that undoes this. */
export function closeOnBack(close: () => void) {
  const page = topPage()
  const actions = page?.backActions ?? []
  const back = () => {
    close()
    return true
  }
  actions.push(back)
  const removeListener = onCloseRequest(close, page)
  return () => {
    removeListener()
    if (actions.includes(back)) actions.splice(actions.indexOf(back), 1)
  }
}

/**
 * Shows a component over the page until it emits `close`, the user goes back, the page closes, or the returned
 * function is called.
 */
export function showOverlay(component: Component, props: Record<string, unknown>) {
  const host = document.createElement('div')
  function close() {
    render(null, host)
    host.remove()
    release()
  }
  const release = closeOnBack(close)
  ;(topPage()?.element.value ?? document.body).append(host)
  render(h(component, { ...props, onClose: close }), host)
  return close
}
