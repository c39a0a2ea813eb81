import { ref } from 'vue'

/** A tapped entry is drawn as pressed for a moment before it opens. */
export function usePressed() {
  const activeIndex = ref<number>()

  async function press(index: number, open: () => unknown) {
    activeIndex.value = index
    await new Promise(resolve => setTimeout(resolve, 50))
    if (activeIndex.value === index) activeIndex.value = undefined
    await open()
  }

  return { activeIndex, press }
}
