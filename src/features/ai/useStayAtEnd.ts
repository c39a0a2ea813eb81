import { onBeforeUnmount, onMounted, type ShallowRef } from 'vue'

/** Maximum distance from the end at which new text is followed, in px. */
const endThreshold = 60

/** Keeps the end of a growing text in view, unless the user has scrolled up. */
export function useStayAtEnd(area: Readonly<ShallowRef<HTMLElement | null>>) {
  let isFollowing = true
  /** During a touch, the text doesn't scroll by itself. */
  let isTouched = false
  let lastTop = 0

  /** May still be called after the page has closed, when `area` is empty. */
  function onScroll({ currentTarget }: Event) {
    const { scrollTop, scrollHeight, clientHeight } = currentTarget as HTMLElement
    // Only the user scrolls up, since the text grows downwards.
    if (scrollHeight - scrollTop - clientHeight < endThreshold) isFollowing = true
    else if (scrollTop < lastTop) isFollowing = false
    lastTop = scrollTop
  }

  function scrollToEnd() {
    isFollowing = true
    area.value?.scrollTo(0, area.value.scrollHeight)
  }

  const onTouchEnd = () => (isTouched = false)
  function onTouchStart({ target }: Event) {
    isTouched = true
    // The touched element may be redrawn in the meantime, and then the area would not receive these events.
    for (const end of ['touchend', 'touchcancel']) target!.addEventListener(end, onTouchEnd, { once: true })
  }

  const observer = new ResizeObserver(() => isFollowing && !isTouched && scrollToEnd())
  onMounted(() => {
    observer.observe(area.value!)
    for (const content of area.value!.children) observer.observe(content)
    area.value!.addEventListener('scroll', onScroll, { passive: true })
    area.value!.addEventListener('touchstart', onTouchStart, { passive: true })
  })
  onBeforeUnmount(() => observer.disconnect())

  return { scrollToEnd }
}
