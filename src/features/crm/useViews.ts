import { onBeforeUnmount, shallowRef, watch, type ShallowRef } from 'vue'
import { usePageState } from '@/app/navigation/pageState'
import { onBack } from '@/app/navigation/pageStack'

/**
 * Views that replace each other, such as a list and a form. "Back" returns to the first one. After a reload of the app,
 * the same view is shown.
 *
 *     const view = useViews<{ name: 'List' } | { name: 'Edit'; contractId: string }>({ name: 'List' })
 */
export function useViews<View extends { name: string }>(first: View) {
  const { restored, persist } = usePageState<View | undefined>('view')
  const view = shallowRef(restored ?? first) as ShallowRef<View>
  watch(view, persist)
  // Clears the stored view, since another tab of the page would restore it.
  onBeforeUnmount(() => persist(undefined))
  onBack(() => {
    if (view.value.name === first.name) return false
    view.value = first
    return true
  })
  return view
}

/**
 * Views for one kind of record: list, details and form. Without an id, the form creates a record. With an initial
 * `id`, the details open first.
 */
export function useRecordViews<Further extends string = never>(id = '') {
  type Name = 'List' | 'Info' | 'Edit' | Further
  const view = useViews<{ name: Name; id: string }>({ name: id ? 'Info' : 'List', id })
  const show = (name: Name, id = '') => (view.value = { name, id })
  return {
    view,
    show,
    /** Opens the details or, without an id, the list. */
    showRecord: (id = view.value.id) => show(id ? 'Info' : 'List', id),
  }
}
