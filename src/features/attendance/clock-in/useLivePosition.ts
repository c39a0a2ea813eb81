import { computed, nextTick, onScopeDispose, ref, shallowRef } from 'vue'
import { hideLoading, showLoading } from '@/app/toasts'
import { onHide } from '@/app/navigation/pageStack'
import { getPosition, type Position } from '@/platform/location'
import { onForeground } from '@/platform/network'

/** Locates the phone again and again while the page is shown. */
export function useLivePosition(interval = 3000) {
  const position = shallowRef<Position>()
  const failed = ref(false)
  let timer = 0
  let latestRun = 0

  async function updatePosition() {
    clearTimeout(timer)
    const thisRun = ++latestRun
    const newPosition = await getPosition().catch(() => undefined)
    if (thisRun !== latestRun) return
    failed.value = !newPosition
    if (newPosition) position.value = newPosition
    timer = window.setTimeout(updatePosition, interval)
  }
  /** Locates the phone at once, while the user waits. */
  async function locate() {
    void showLoading('正在定位')
    await updatePosition().finally(hideLoading)
    await nextTick()
  }
  onHide(() => {
    latestRun++
    clearTimeout(timer)
  })
  // Forgets the position in the background, since the phone may move.
  onScopeDispose(onForeground(front => !front && (position.value = undefined)))

  return { position, failed, updatePosition, locate, canClockIn: computed(() => !failed.value) }
}
