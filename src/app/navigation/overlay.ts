import { h, render, type Component } from 'vue'
import { onCloseRequest } from '@/platform/closeRequests'
import { topPage } from './pageStack'

/** Gives the next back action to what lies over the page. Yields the function that takes it away again. */
export function closeOnBack(close: () => void) {
  const actions = topPage()?.backActions ?? []
  const back = () => {
    close()
    return true
  }
  actions.push(back)
  const end = onCloseRequest(close)
  return () => {
    end()
    if (actions.includes(back)) actions.splice(actions.indexOf(back), 1)
  }
}

/**
 * Puts a component over the page. It goes when it emits `close`, with the back action or with the page, or
 * with the function that this yields.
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
