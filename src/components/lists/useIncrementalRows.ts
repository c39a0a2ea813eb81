import { ref, watch, type Ref } from 'vue'
import { scrollAreaOf } from './scrollArea'

const rowsPerStep = 50

/**
 * Returns how many rows to render: thousands would take a phone many seconds. More follow when `end`, the element
 * below them, comes near the screen. For rows of the same height, use `VirtualList`.
 */
export function useIncrementalRows(end: Readonly<Ref<HTMLElement | null>>) {
  const shownCount = ref(rowsPerStep)
  watch(
    [end, shownCount],
    ([element], _, onCleanup) => {
      if (!element) return
      const observer = new IntersectionObserver(
        ([{ isIntersecting }]) => isIntersecting && (shownCount.value += rowsPerStep),
        { root: scrollAreaOf(element), rootMargin: '400px' },
      )
      observer.observe(element)
      onCleanup(() => observer.disconnect())
    },
    { flush: 'post' },
  )
  return shownCount
}
