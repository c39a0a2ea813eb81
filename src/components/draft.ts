import { onBeforeUnmount, toRaw, watch, type Ref } from 'vue'
import { useKept } from '@/app/kept'
import { debounce } from '@/app/timing'
import { deepCopy } from '@/app/values'
import { useUnsaved } from './unsaved'

/**
 * What the user writes into a form: it is there again after a reload of the app, and the page asks before it is
 * lost. `touch` tells that the user begins: what fields have set by themselves until then is no change.
 */
export function useDraft<Form extends object>(
  form: Ref<Form>,
  isSaving?: () => boolean,
  /** Tells the form of a popup from that of its page. */
  name = 'page',
) {
  const { kept, keep } = useKept<{ start: Form; form: Form; began: Partial<Form> } | null>(`draft ${name}`)
  let start = kept?.start
  /** Where others have changed the record since, what stood there when the user began. */
  let began: Partial<Form> = kept?.began ?? {}
  let saved = false
  if (kept) form.value = { ...form.value, ...kept.form }

  let left = false
  const save = () => start && !left && keep({ start, form: toRaw(form.value), began })
  // In a pause, and when the app goes: with each letter it would stop the typing in long forms.
  const saveSoon = debounce(save, 2000)
  watch(form, saveSoon, { deep: true })
  window.addEventListener('pagehide', save)
  document.addEventListener('visibilitychange', save)
  // A form that was left on a page that stays begins anew, and so does one that takes its place.
  onBeforeUnmount(() => {
    left = true
    window.removeEventListener('pagehide', save)
    document.removeEventListener('visibilitychange', save)
    keep(null)
  })

  function touch() {
    if (start) return
    start = deepCopy(form.value)
    saveSoon()
  }

  /** The fields that the user has changed. */
  function written() {
    const former = start ?? form.value
    const names = Object.keys(form.value) as (keyof Form)[]
    const changed = names.filter(name => JSON.stringify(form.value[name]) !== JSON.stringify(former[name]))
    return Object.fromEntries(changed.map(name => [name, form.value[name]])) as Partial<Form>
  }

  /** What the user has changed, and what stood there `before`. */
  function changes() {
    const own = written()
    const fields = Object.keys(own) as (keyof Form)[]
    const before = fields.map(field => [field, field in began ? began[field] : start?.[field]])
    return { own, before: Object.fromEntries(before) as Partial<Form> }
  }

  /** Takes the record as it is now; what the user has written stays. */
  function renew(record: Partial<Form>) {
    const { own, before } = changes()
    if (start) start = { ...start, ...deepCopy(record) }
    form.value = { ...form.value, ...record, ...own }
    const still = written()
    began = Object.fromEntries(Object.entries(before).filter(([field]) => field in still)) as Partial<Form>
  }

  /** These fields are saved, and the page stays: the next record may have more in them. */
  function stored(fields: Partial<Form>) {
    if (start) start = { ...start, ...deepCopy(fields) }
  }

  const mayLeave = useUnsaved(() => !saved && Object.keys(written()).length > 0, isSaving)
  return { restored: !!kept, touch, renew, changes, stored, mayLeave, done: () => (saved = true) }
}
