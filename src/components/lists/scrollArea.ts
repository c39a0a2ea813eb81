import { nextTick } from 'vue'

/** Returns the element that scrolls this one. */
export function scrollAreaOf(element: HTMLElement) {
  let parent = element.parentElement!
  while (parent !== document.body && !/auto|scroll/.test(getComputedStyle(parent).overflowY))
    parent = parent.parentElement!
  return parent
}

/** Keeps the visible rows in place when others are added or removed above them. Called before the change is rendered. */
export async function keepScrollPosition(scrollArea: HTMLElement, rows: Iterable<Element> = []) {
  if (!scrollArea.scrollTop) return
  const { top, bottom } = scrollArea.getBoundingClientRect()
  const visibleRows = [...rows]
    .map(row => ({ row, before: row.getBoundingClientRect() }))
    .filter(({ before }) => before.bottom > top && before.top < bottom)
  await nextTick()
  const shifts = visibleRows
    .filter(({ row }) => row.isConnected)
    .map(({ row, before }) => row.getBoundingClientRect().top - before.top)
  // A visible record may itself have moved within the list, so the smallest shift counts.
  const [smallestShift] = shifts.sort((one, other) => Math.abs(one) - Math.abs(other))
  if (smallestShift) scrollArea.scrollTop += smallestShift
}
