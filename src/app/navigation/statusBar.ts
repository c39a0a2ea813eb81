import { onScopeDispose, shallowReactive, watch, watchEffect } from 'vue'
import { setStatusBar } from '@/platform/system'
import { topPage } from './pageStack'

/** Components with a black background behind the status bar, such as the picture viewer. */
const blackCovers = shallowReactive(new Set<symbol>())

/** Makes the status bar black while the calling component is mounted and `shows` returns true. */
export function useBlackStatusBar(shows = () => true) {
  const cover = Symbol()
  watchEffect(() => (shows() ? blackCovers.add(cover) : blackCovers.delete(cover)))
  onScopeDispose(() => blackCovers.delete(cover))
}

const topPageWindow = () => topPage()?.record.window

/** Adapts the colour of the status bar to the title bar, so that the phone's clock stays readable. */
export const syncStatusBar = () =>
  watch(
    [
      () =>
        blackCovers.size
          ? '#000'
          : (topPageWindow()?.navigationBarBackgroundColor ?? 'var(--bar-background)'),
      () => blackCovers.size > 0 || topPageWindow()?.navigationBarTextStyle === 'white',
    ],
    ([colour, isDark]) => setStatusBar(colour, isDark),
    { immediate: true },
  )
