import { nextTick, watch } from 'vue'

/**
 * What a search finds shows from its beginning, which is at `top` of the scroll area. Without a text the
 * list stands again where it was.
 */
export function useSearchScroll(
  text: () => string,
  area: () => HTMLElement | undefined | null,
  top: () => number | undefined = () => 0,
) {
  let before = 0
  watch(text, async (sought, former) => {
    if (!former) before = area()?.scrollTop ?? 0
    await nextTick()
    area()?.scrollTo({ top: sought ? top() : before })
  })
}
