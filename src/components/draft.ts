import { getCurrentInstance, nextTick, onBeforeUnmount, provide, ref, toRaw, watch, type Ref } from 'vue'
import { bindRefusalListener } from '@/api/refusals'
import { submitForm } from '@/api/idempotency'
import { formKey, hasAnswer, usePageState } from '@/app/navigation/pageState'
import { usePage } from '@/app/navigation/pageStack'
import { debounce } from '@/app/timing'
import { deepCopy } from '@/app/formatting/values'
import { randomId } from '@/platform/randomId'
import { ask } from './dialogs/ask'
import { isStoredAs, isSame, mergeValues } from './merge'
import { useStoredDraft } from './storedDraft'
import { useConfirmLeave } from './confirmLeave'

interface Draft<Form> {
  /** Idempotency key, by which the server recognises the form if it is sent again after a lost response. */
  id: string
  /** The record that the user's changes are based on. */
  start: Form
  form: Form
  /** Original values of the changed fields. `start` has the values of the latest merge. */
  began: Partial<Form>
  /** Changes in the last request. If its response was lost, they may already be saved. */
  sent: Partial<Form>
  isSent: boolean
}

const plainText = (value: unknown) =>
  new DOMParser().parseFromString(String(value), 'text/html').body.textContent?.trim().slice(0, 200)

/** Returns the name and props of the parent component, to distinguish forms that a page shows one after another. */
function identifyParent() {
  const holder = getCurrentInstance()?.parent
  const simpleProps = Object.entries(holder?.props ?? {}).filter(([, value]) => typeof value !== 'object')
  return [holder?.type.__name, ...simpleProps.flat()]
}

/** Lists pass a whole record to its page. Its other fields may change until the user opens it again. */
const withRecordIds = (props: object = {}) =>
  Object.fromEntries(
    Object.entries(props).map(([name, value]) => [name, (value as { id?: unknown } | null)?.id ?? value]),
  )

/** Chosen people and records are stored as ids, which users can't read. */
const isReadable = (text = '') => !!text && !/^\d{16,}$/.test(text)

/**
 * Keeps unsaved input of a form as a draft, restores it after a reload or an expired session, and asks before it is
 * lost. Call `touch` when editing begins: values that fields set by themselves before don't count as changes.
 */
export function useDraft<Form extends object>(
  form: Ref<Form>,
  isSaving?: () => boolean,
  /** Tells the forms of a page and of different records apart, so that a draft is never restored in another form. */
  name = 'page',
) {
  const page = usePage()
  const draftNameWith = (props?: object) =>
    JSON.stringify([page?.record.path, props, name, ...identifyParent()])
  const draftName = draftNameWith(withRecordIds(page?.props))
  provide(formKey, draftName)
  const { restored, renew } = useStoredDraft(draftName, (): Draft<Form> | undefined =>
    Object.keys(changedFields()).length ? currentDraft() : undefined,
  )
  /** Earlier versions of the app stored drafts under the whole record. */
  const { restored: legacyDraft } = useStoredDraft<Draft<Form>>(draftNameWith(page?.props), () => undefined)

  const { restored: restoredState, persist } = usePageState<Draft<Form> | null>(`draft ${name}`)
  const stored = restoredState ?? restored ?? legacyDraft
  /** A copied browser tab restores the same state, but saves a record of its own if this one wasn't sent yet. */
  let id = (restoredState?.isSent === false ? undefined : stored?.id) ?? randomId()
  let start = stored?.start
  let began: Partial<Form> = stored?.began ?? {}
  let sent: Partial<Form> = stored?.sent ?? {}
  /** Whether the last request hasn't succeeded. If its response was lost, the form may already be saved. */
  const isSent = ref(stored?.isSent ?? false)
  let isFinished = false
  if (stored) form.value = { ...form.value, ...stored.form }
  /**
   * Whether another page, such as the text editor, has returned a text to the restored form. The form takes this text
   * before the changes of others are merged.
   */
  let awaitsPageAnswer = !!stored && hasAnswer(page)

  let isUnmounted = false
  function currentDraft() {
    if (!start || isUnmounted || isFinished) return
    return { id, start, form: toRaw(form.value), began, sent, isSent: isSent.value }
  }
  function persistDraft() {
    const current = currentDraft()
    if (current) persist(current)
  }
  // Saves in pauses and when the app is hidden: saving after each letter would slow down typing in long forms.
  const persistSoon = debounce(persistDraft, 2000)
  watch(form, persistSoon, { deep: true })
  window.addEventListener('pagehide', persistDraft)
  document.addEventListener('visibilitychange', persistDraft)
  // The page may stay open. Then the next form on it begins without this draft.
  onBeforeUnmount(() => {
    isUnmounted = true
    window.removeEventListener('pagehide', persistDraft)
    document.removeEventListener('visibilitychange', persistDraft)
    persist(null)
  })

  function touch() {
    if (start) return
    start = deepCopy(form.value)
    persistSoon()
  }

  function changedFields() {
    const original = start ?? form.value
    const names = Object.keys(form.value) as (keyof Form)[]
    const changed = names.filter(name => !isSame(form.value[name], original[name]))
    return Object.fromEntries(changed.map(name => [name, form.value[name]])) as Partial<Form>
  }

  /** Returns the user's changed fields (`own`) and their original values (`before`). */
  function changes() {
    const own = changedFields()
    const fields = Object.keys(own) as (keyof Form)[]
    const before = fields.map(field => [field, field in began ? began[field] : start?.[field]])
    return { own, before: Object.fromEntries(before) as Partial<Form> }
  }

  /**
   * Merges a new version of the record into the form, but keeps the user's changes. Returns the conflicting values of
   * others. With `isUserAsked`, the caller reports them, otherwise the next `send`.
   */
  function merge(record: Partial<Form>, isUserAsked = false): unknown[] {
    if (awaitsPageAnswer && !isUserAsked) {
      awaitsPageAnswer = false
      setTimeout(() => isUnmounted || merge(record))
      return []
    }
    // If the last request was saved although its response was lost, its values are the new basis for comparisons.
    for (const field of Object.keys(sent) as (keyof Form)[])
      if (start && field in record && isStoredAs(sent[field], record[field])) {
        start = { ...start, [field]: deepCopy(record[field]) }
        delete began[field]
      }
    const { own, before } = changes()
    const conflicts: unknown[] = []
    const unresolved: Partial<Form> = {}
    for (const field of Object.keys(own) as (keyof Form)[]) {
      if (!start || !(field in record)) continue
      const original = start[field]
      own[field] = mergeValues(original, own[field], record[field], now => {
        conflicts.push(now)
        if (!isUserAsked) unresolved[field] = original
      }) as Form[keyof Form]
    }
    if (start) start = { ...start, ...deepCopy(record), ...unresolved }
    form.value = { ...form.value, ...record, ...own }
    const stillChanged = changedFields()
    began = Object.fromEntries(
      Object.entries(before).filter(([field]) => field in stillChanged),
    ) as Partial<Form>
    return conflicts
  }

  /**
   * Saves the form. `load` fetches the current record, to merge the changes of others first. If they conflict with
   * the user's, nothing is saved and the user is asked to check the form.
   */
  async function send<Answer>(
    request: () => Promise<Answer>,
    load?: () => Promise<Partial<Form> | undefined>,
  ) {
    touch()
    const trackedRequest = bindRefusalListener(request)
    if (load) {
      const record = await load()
      if (!record) return
      const conflicts = merge(record, true)
      if (conflicts.length) {
        const texts = new Set(conflicts.filter(value => typeof value !== 'object').map(plainText))
        const others = [...texts].filter(isReadable).map(text => `\n他人的内容：${text}`)
        void ask(`内容已被他人修改，请核对后重新提交${others.join('')}`, { yes: '知道了', no: '' })
        return
      }
      // Lets the form recalculate its totals from the merged values.
      await nextTick()
    }
    sent = deepCopy(changedFields())
    isSent.value = true
    persistDraft()
    const answer = await submitForm(id, trackedRequest)
    // Further changes belong to a new request.
    if (answer) {
      ;[id, sent] = [randomId(), {}]
      isSent.value = false
      persistDraft()
    }
    return answer
  }

  /** For pages that stay open after saving. Further changes are compared with these values. */
  function markSaved(fields: Partial<Form>) {
    if (start) start = { ...start, ...deepCopy(fields) }
    for (const field of Object.keys(fields) as (keyof Form)[]) delete began[field]
    renew()
  }

  const confirmLeave = useConfirmLeave(() => {
    const changed = changedFields()
    return !isFinished && Object.keys(changed).length > 0 && changed
  }, isSaving)
  return {
    restored: !!stored,
    isSent,
    touch,
    merge,
    changes,
    send,
    markSaved,
    confirmLeave,
    finish() {
      isFinished = true
      persist(null)
      renew()
    },
  }
}
