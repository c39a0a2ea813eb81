/** What Chromium 86 and iOS 15 lack of ES2023 and the DOM. Newer browsers don't load this file. */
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

/** Splits emoji that consist of several code points, unlike the real one. */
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

// Without the property, Vue would write `inert="false"`.
if (!('inert' in HTMLElement.prototype))
  Object.defineProperty(HTMLElement.prototype, 'inert', {
    set(this: HTMLElement, isInert: boolean) {
      this.toggleAttribute('inert', isInert)
      this.style.pointerEvents = isInert ? 'none' : ''
    },
  })
