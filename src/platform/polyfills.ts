/** JavaScript and DOM features that Chromium 86 and iOS 15 lack. Recent browsers don't load this file. */
import 'core-js/es/array/at'
import 'core-js/es/array/find-last'
import 'core-js/es/array/find-last-index'
import 'core-js/es/array/to-reversed'
import 'core-js/es/array/to-sorted'
import 'core-js/es/array/to-spliced'
import 'core-js/es/array/with'
import 'core-js/es/object/has-own'
import 'core-js/es/string/at'
import 'core-js/es/typed-array/at'

AbortSignal.timeout ??= time => {
  const controller = new AbortController()
  setTimeout(() => controller.abort(new DOMException('Too late', 'TimeoutError')), time)
  return controller.signal
}

/** Unlike the real `Intl.Segmenter`, splits emoji that consist of several code points. */
class Segmenter {
  *segment(text: string) {
    let index = 0
    for (const segment of text) {
      yield { segment, index }
      index += segment.length
    }
  }
}
Object.assign(Intl, { Segmenter: Intl.Segmenter ?? Segmenter })

// Without this property, Vue sets the attribute `inert="false"` instead of removing it.
if (!('inert' in HTMLElement.prototype))
  Object.defineProperty(HTMLElement.prototype, 'inert', {
    set(this: HTMLElement, isInert: boolean) {
      this.toggleAttribute('inert', isInert)
      this.style.pointerEvents = isInert ? 'none' : ''
    },
  })
