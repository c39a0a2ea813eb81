import { computed, nextTick, onScopeDispose, ref, shallowRef } from 'vue'
import { hideLoading, showLoading } from '@/app/toasts'
import { onHide } from '@/app/navigation/pageStack'
import { getPosition, type Position } from '@/platform/location'
import { onForeground } from '@/platform/network'

/** Where the phone is, read again and again while the page shows. */
export function usePosition(step = 3000) {
  const position = shallowRef<Position>()
  const failed = ref(false)
  let timer = 0
  let run = 0

  async function read() {
    clearTimeout(timer)
    const mine = ++run
    const found = await getPosition().catch(() => undefined)
    if (mine !== run) return
    failed.value = !found
    if (found) position.value = found
    timer = window.setTimeout(read, step)
  }
  /** For a tap that comes before the phone is found. */
  async function locate() {
    void showLoading('正在定位')
    await read().finally(hideLoading)
    await nextTick()
  }
  onHide(() => {
    run++
    clearTimeout(timer)
  })
  // Where the phone went to sleep says nothing about where it wakes up.
  onScopeDispose(onForeground(front => !front && (position.value = undefined)))

  return { position, failed, read, locate, isClockIn: computed(() => !failed.value) }
}
