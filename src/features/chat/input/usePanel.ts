import { computed, onScopeDispose, ref, watch } from 'vue'
import { onBack, usePage } from '@/app/navigation/pageStack'
import { keyboard } from '@/platform/keyboard'

/** How long the keyboard may take to come. With a real one none does. */
const patience = 500

/** What lies under the bar, in the keyboard's place: when one follows the other, nothing else moves. */
export function usePanel() {
  const panel = ref<'emoji' | 'tools'>()
  /** What the keyboard leaves of its place. Until one was seen, the panel has a height of its own. */
  const height = computed(() =>
    keyboard.lastHeight ? `${keyboard.lastHeight - keyboard.currentHeight}px` : undefined,
  )
  let leaving = 0

  function open(name: 'emoji' | 'tools') {
    stay()
    panel.value = name
  }
  function stay() {
    clearTimeout(leaving)
    leaving = 0
  }
  function close() {
    stay()
    panel.value = undefined
  }

  /** The keyboard is on its way. The panel goes when it stands. */
  function giveWay() {
    stay()
    if (panel.value && keyboard.lastHeight) leaving = window.setTimeout(close, patience)
    else close()
  }
  watch(
    () => keyboard.currentHeight,
    taken => leaving && taken >= keyboard.lastHeight && close(),
  )

  const element = usePage()?.element
  const tap = ({ target }: Event) => {
    if ((target as Element).closest('main')) close()
  }
  watch(
    () => panel.value && element?.value,
    (page, _, onCleanup) => {
      if (!page) return
      page.addEventListener('click', tap)
      onCleanup(() => page.removeEventListener('click', tap))
    },
  )
  onBack(() => {
    const wasOpen = Boolean(panel.value)
    close()
    return wasOpen
  })
  onScopeDispose(stay)

  return { panel, height, open, close, giveWay }
}
