import { onBeforeUnmount, onMounted, type ShallowRef } from 'vue'

/** Within so many px of the end the reader counts as being there. */
const near = 60

/** Keeps the end of a growing text in sight, but only while its reader is there. */
export function useFollowedEnd(area: Readonly<ShallowRef<HTMLElement | null>>) {
  let isFollowing = true
  /** Under a finger the text stays where it is. */
  let isHeld = false
  let lastTop = 0

  /** It may still be told after the page has closed. */
  function onScroll({ currentTarget }: Event) {
    const { scrollTop, scrollHeight, clientHeight } = currentTarget as HTMLElement
    // Only a reader goes up: the text grows downwards.
    if (scrollHeight - scrollTop - clientHeight < near) isFollowing = true
    else if (scrollTop < lastTop) isFollowing = false
    lastTop = scrollTop
  }

  function showEnd() {
    isFollowing = true
    area.value?.scrollTo(0, area.value.scrollHeight)
  }

  const release = () => (isHeld = false)
  function hold({ target }: Event) {
    isHeld = true
    // What is touched may be drawn anew meanwhile: the area would never hear of the end.
    for (const end of ['touchend', 'touchcancel']) target!.addEventListener(end, release, { once: true })
  }

  const observer = new ResizeObserver(() => isFollowing && !isHeld && showEnd())
  onMounted(() => {
    observer.observe(area.value!)
    for (const content of area.value!.children) observer.observe(content)
    area.value!.addEventListener('scroll', onScroll, { passive: true })
    area.value!.addEventListener('touchstart', hold, { passive: true })
  })
  onBeforeUnmount(() => observer.disconnect())

  return { showEnd }
}
