import { onBeforeUnmount, shallowRef, watch, type ShallowRef } from 'vue'
import { usePageState } from '@/app/navigation/pageState'
import { onBack } from '@/app/navigation/pageStack'

/**
 * The views that take turns in one place: a list, a form, the details. "Back" leads to the first one, and a reload
 * of the app finds the same view with what it was given.
 *
 *     const view = useViews<{ name: 'List' } | { name: 'Edit'; contractId: string }>({ name: 'List' })
 */
export function useViews<View extends { name: string }>(first: View) {
  const { restored, persist } = usePageState<View | undefined>('view')
  const view = shallowRef(restored ?? first) as ShallowRef<View>
  watch(view, persist)
  // Another tab of the page begins with its own first view.
  onBeforeUnmount(() => persist(undefined))
  onBack(() => {
    if (view.value.name === first.name) return false
    view.value = first
    return true
  })
  return view
}

/**
 * The views of the records of one kind: their list, and the details and the form of one. Without an id the form makes
 * a new one. What is opened for one record begins with its details.
 */
export function useRecordViews<Further extends string = never>(id = '') {
  type Name = 'List' | 'Info' | 'Edit' | Further
  const view = useViews<{ name: Name; id: string }>({ name: id ? 'Info' : 'List', id })
  const show = (name: Name, id = '') => (view.value = { name, id })
  return {
    view,
    show,
    /** Where a form leads: to its record, or else to the list. */
    showRecord: (id = view.value.id) => show(id ? 'Info' : 'List', id),
  }
}
