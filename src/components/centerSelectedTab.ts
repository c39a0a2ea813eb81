import { onMounted, watch, type Ref } from 'vue'

const centerOf = (element: Element) => {
  const { left, width } = element.getBoundingClientRect()
  return left + width / 2
}

/**
 * Scrolls a row of tabs sideways, so that the selected tab is in its centre. At first only if that tab is hidden: a page
 * may soon select another one, and the tabs shouldn't move under the finger then.
 */
export function useCenterSelectedTab(tabRow: Readonly<Ref<HTMLElement | null>>, selected: () => unknown) {
  const selectedTab = () => tabRow.value?.querySelector('[aria-selected="true"]')
  const rightOf = (element?: Element | null) => element?.getBoundingClientRect().right ?? 0
  function centerSelected(behavior?: ScrollBehavior) {
    const tab = selectedTab()
    if (tab) tabRow.value?.scrollBy({ left: centerOf(tab) - centerOf(tabRow.value), behavior })
  }
  onMounted(() => rightOf(selectedTab()) > rightOf(tabRow.value) && centerSelected())
  watch(selected, () => centerSelected('smooth'), { flush: 'post' })
}
