/** Returns the element that scrolls this one. */
export function scrollAreaOf(element: HTMLElement) {
  let parent = element.parentElement!
  while (parent !== document.body && !/auto|scroll/.test(getComputedStyle(parent).overflowY))
    parent = parent.parentElement!
  return parent
}
