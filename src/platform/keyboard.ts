import { isAndroid, isIOS } from './system'

/** Reports the height that the keyboard covers, in px; 0 when it is down. Gives the function that ends it. */
export function onKeyboardHeight(handler: (height: number) => void) {
  if (isAndroid || isIOS) {
    const listeners = import('@capacitor/keyboard').then(({ Keyboard }) =>
      Promise.all([
        Keyboard.addListener('keyboardWillShow', ({ keyboardHeight }) => handler(keyboardHeight)),
        Keyboard.addListener('keyboardWillHide', () => handler(0)),
      ]),
    )
    return () => void listeners.then(all => all.forEach(listener => listener.remove()))
  }
  const view = window.visualViewport
  let last = 0
  const tell = () => {
    const covered = Math.max(0, Math.round(window.innerHeight - view!.height - view!.offsetTop))
    if (covered !== last) handler((last = covered))
  }
  view?.addEventListener('resize', tell)
  return () => view?.removeEventListener('resize', tell)
}
