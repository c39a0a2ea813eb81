import { ref, watch, type Ref } from 'vue'
import { scrollAreaOf } from './scrollArea'

/** Rows that are drawn at a time. */
const step = 50

/**
 * How many rows of a list are drawn, since thousands take a phone many seconds: more when `end`, below them, comes
 * near. For rows of one height there is `LongList`.
 */
export function useIncrementalRows(end: Readonly<Ref<HTMLElement | null>>) {
  const shown = ref(step)
  watch(
    [end, shown],
    ([element], _, onCleanup) => {
      if (!element) return
      const observer = new IntersectionObserver(
        ([{ isIntersecting }]) => isIntersecting && (shown.value += step),
        { root: scrollAreaOf(element), rootMargin: '400px' },
      )
      observer.observe(element)
      onCleanup(() => observer.disconnect())
    },
    { flush: 'post' },
  )
  return shown
}
