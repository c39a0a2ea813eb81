import { computed, onScopeDispose, ref, watch } from 'vue'
import { onBack, usePage } from '@/app/navigation/pageStack'
import { keyboard } from '@/platform/keyboard'

/** How long the panel waits for the keyboard to open, in ms. With a physical keyboard, none opens. */
const keyboardTimeout = 500

/** The panel below the input. It is as high as the keyboard, so nothing moves when one replaces the other. */
export function usePanel() {
  const panel = ref<'emoji' | 'tools'>()
  /** Height of the panel: that of the open keyboard, less the part that the keyboard takes right now. */
  const height = computed(() =>
    keyboard.lastHeight ? `${keyboard.lastHeight - keyboard.currentHeight}px` : undefined,
  )
  let closeTimer = 0

  function open(name: 'emoji' | 'tools') {
    cancelClosing()
    panel.value = name
  }
  function cancelClosing() {
    clearTimeout(closeTimer)
    closeTimer = 0
  }
  function close() {
    cancelClosing()
    panel.value = undefined
  }

  /** Closes the panel as soon as the keyboard is open. */
  function closeForKeyboard() {
    cancelClosing()
    if (panel.value && keyboard.lastHeight) closeTimer = window.setTimeout(close, keyboardTimeout)
    else close()
  }
  watch(
    () => keyboard.currentHeight,
    taken => closeTimer && taken >= keyboard.lastHeight && close(),
  )

  const element = usePage()?.element
  const closeOnTap = ({ target }: Event) => {
    if ((target as Element).closest('main')) close()
  }
  watch(
    () => panel.value && element?.value,
    (page, _, onCleanup) => {
      if (!page) return
      page.addEventListener('click', closeOnTap)
      onCleanup(() => page.removeEventListener('click', closeOnTap))
    },
  )
  onBack(() => {
    const wasOpen = Boolean(panel.value)
    close()
    return wasOpen
  })
  onScopeDispose(cancelClosing)

  return { panel, height, open, close, closeForKeyboard }
}
