import { h, render, type Component } from 'vue'
import { topPage } from './pageStack'

/** Puts a component over the page. It goes when it emits `close`, or with the back action. */
export function showOver(component: Component, props: Record<string, unknown>) {
  const host = document.createElement('div')
  const actions = topPage()?.backActions ?? []
  function close() {
    render(null, host)
    host.remove()
    if (actions.includes(back)) actions.splice(actions.indexOf(back), 1)
  }
  const back = () => {
    close()
    return true
  }
  actions.push(back)
  document.body.append(host)
  render(h(component, { ...props, onClose: close }), host)
}
