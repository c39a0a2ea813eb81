import { onMounted, watch, type Ref } from 'vue'

const centerOf = (element: Element) => {
  const { left, width } = element.getBoundingClientRect()
  return left + width / 2
}

/** Scrolls a row of tabs sideways, so that the selected tab is in its centre. */
export function useCenterSelectedTab(tabRow: Readonly<Ref<HTMLElement | null>>, selected: () => unknown) {
  function centerSelected(behavior?: ScrollBehavior) {
    const tab = tabRow.value?.querySelector('[aria-selected="true"]')
    if (tab) tabRow.value?.scrollBy({ left: centerOf(tab) - centerOf(tabRow.value), behavior })
  }
  onMounted(centerSelected)
  watch(selected, () => centerSelected('smooth'), { flush: 'post' })
}
