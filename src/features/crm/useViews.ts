import { onBeforeUnmount, shallowRef, watch, type ShallowRef } from 'vue'
import { useKept } from '@/app/kept'
import { onBack } from '@/app/pageStack'

/**
 * The views that take turns in one place: a list, a form, the details. "Back" leads to the first one, and a reload
 * of the app finds the same view with what it was given.
 *
 *     const view = useViews<{ name: 'List' } | { name: 'Edit'; contractId: string }>({ name: 'List' })
 */
export function useViews<View extends { name: string }>(first: View) {
  const { kept, keep } = useKept<View | undefined>('view')
  const view = shallowRef(kept ?? first) as ShallowRef<View>
  watch(view, keep)
  // Another tab of the page begins with its own first view.
  onBeforeUnmount(() => keep(undefined))
  onBack(() => {
    if (view.value.name === first.name) return false
    view.value = first
    return true
  })
  return view
}
