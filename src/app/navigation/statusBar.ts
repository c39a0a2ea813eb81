import { onScopeDispose, shallowReactive, watch, watchEffect } from 'vue'
import { setStatusBar } from '@/platform/system'
import { topPage } from './pageStack'

/** What covers the pages with black, up to the top. */
const covers = shallowReactive(new Set<symbol>())

/** The component that calls this is such a cover, while it shows. */
export function useBlackStatusBar(shows = () => true) {
  const cover = Symbol()
  watchEffect(() => (shows() ? covers.add(cover) : covers.delete(cover)))
  onScopeDispose(() => covers.delete(cover))
}

const windowOnTop = () => topPage()?.record.window

/** The phone's clock can be read on whatever bar the page has. */
export const syncStatusBar = () =>
  watch(
    [
      () => (covers.size ? '#000' : (windowOnTop()?.navigationBarBackgroundColor ?? 'var(--bar-background)')),
      () => covers.size > 0 || windowOnTop()?.navigationBarTextStyle === 'white',
    ],
    ([colour, isDark]) => setStatusBar(colour, isDark),
    { immediate: true },
  )
