import { nextTick, watch } from 'vue'

/**
 * Scrolls to `top`, where the results begin, with each change of the search text. When the text is empty again, the
 * list returns to where it was before the search.
 */
export function useSearchScroll(
  text: () => string,
  area: () => HTMLElement | undefined | null,
  top: () => number | undefined = () => 0,
) {
  let savedScrollTop = 0
  watch(text, async (sought, former) => {
    if (!former) savedScrollTop = area()?.scrollTop ?? 0
    await nextTick()
    area()?.scrollTo({ top: sought ? top() : savedScrollTop })
  })
}
