import { onMounted, watch, type Ref } from 'vue'

const centre = (element: Element) => {
  const { left, width } = element.getBoundingClientRect()
  return left + width / 2
}

/** Brings the chosen tab of a line that scrolls sideways to its middle. */
export function useCenterSelectedTab(line: Readonly<Ref<HTMLElement | null>>, chosen: () => unknown) {
  function show(behavior?: ScrollBehavior) {
    const tab = line.value?.querySelector('[aria-selected="true"]')
    if (tab) line.value?.scrollBy({ left: centre(tab) - centre(line.value), behavior })
  }
  onMounted(show)
  watch(chosen, () => show('smooth'), { flush: 'post' })
}
