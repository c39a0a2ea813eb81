import { getCurrentInstance, nextTick, onBeforeUnmount, provide, ref, toRaw, watch, type Ref } from 'vue'
import { withSameListener } from '@/api/refusals'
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
  /** By it the server knows the form again while its user does not know whether it is saved. */
  id: string
  /** What stood there when the user began. */
  start: Form
  form: Form
  /** Where others have changed the record since, what stood there before that. */
  began: Partial<Form>
  /** What may be saved already, if only the answer was lost. */
  sent: Partial<Form>
  isSent: boolean
}

const plainText = (value: unknown) =>
  new DOMParser().parseFromString(String(value), 'text/html').body.textContent?.trim().slice(0, 200)

/** Tells the forms apart that a page shows in turn: for whom each was opened stands in what its component was given. */
function holderOfForm() {
  const holder = getCurrentInstance()?.parent
  const given = Object.entries(holder?.props ?? {}).filter(([, value]) => typeof value !== 'object')
  return [holder?.type.__name, ...given.flat()]
}

/** Whom or what somebody has chosen stands there as an id. */
const isReadable = (text = '') => !!text && !/^\d{16,}$/.test(text)

/**
 * What the user writes into a form: it is there again after a reload of the app and when the session ran out, and the
 * page asks before it is lost. `touch` tells that the user begins: what fields have set by themselves until then is no
 * change.
 */
export function useDraft<Form extends object>(
  form: Ref<Form>,
  isSaving?: () => boolean,
  /** Tells the forms of a page apart, also those of several records: one never gets what was written into another. */
  name = 'page',
) {
  const page = usePage()
  const place = JSON.stringify([page?.record.path, page?.props, name, ...holderOfForm()])
  provide(formKey, place)
  const { restored, renew } = useStoredDraft(place, (): Draft<Form> | undefined =>
    Object.keys(written()).length ? draft() : undefined,
  )

  const { restored: before, persist } = usePageState<Draft<Form> | null>(`draft ${name}`)
  const kept = before ?? restored
  let id = kept?.id ?? randomId()
  let start = kept?.start
  let began: Partial<Form> = kept?.began ?? {}
  let sent: Partial<Form> = kept?.sent ?? {}
  /** No answer has come: what the server has may be this very form. */
  const isSent = ref(kept?.isSent ?? false)
  let saved = false
  if (kept) form.value = { ...form.value, ...kept.form }
  /** Another page has written on from the kept form: its field takes that first, and then what others have changed. */
  let awaitsAnswer = !!kept && hasAnswer(page)

  let isGone = false
  function draft() {
    if (!start || isGone || saved) return
    return { id, start, form: toRaw(form.value), began, sent, isSent: isSent.value }
  }
  function save() {
    const current = draft()
    if (current) persist(current)
  }
  // In a pause, and when the app goes: with each letter it would stop the typing in long forms.
  const saveSoon = debounce(save, 2000)
  watch(form, saveSoon, { deep: true })
  window.addEventListener('pagehide', save)
  document.addEventListener('visibilitychange', save)
  // A form that was left on a page that stays begins anew, and so does one that takes its place.
  onBeforeUnmount(() => {
    isGone = true
    window.removeEventListener('pagehide', save)
    document.removeEventListener('visibilitychange', save)
    persist(null)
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
    const changed = names.filter(name => !isSame(form.value[name], former[name]))
    return Object.fromEntries(changed.map(name => [name, form.value[name]])) as Partial<Form>
  }

  /** What the user has changed, and what stood there `before`. */
  function changes() {
    const own = written()
    const fields = Object.keys(own) as (keyof Form)[]
    const before = fields.map(field => [field, field in began ? began[field] : start?.[field]])
    return { own, before: Object.fromEntries(before) as Partial<Form> }
  }

  /**
   * Takes the record as others have left it; what the user has written stays. Yields what others have written where the
   * user has, too: unless the user is `asked` about it now, that counts as new when the form is saved.
   */
  function merge(record: Partial<Form>, asked = false): unknown[] {
    if (awaitsAnswer && !asked) {
      awaitsAnswer = false
      setTimeout(() => isGone || merge(record))
      return []
    }
    // What was sent without an answer has arrived after all: the user has written on from there, or taken it back.
    for (const field of Object.keys(sent) as (keyof Form)[])
      if (start && field in record && isStoredAs(sent[field], record[field])) {
        start = { ...start, [field]: deepCopy(record[field]) }
        delete began[field]
      }
    const { own, before } = changes()
    const clashes: unknown[] = []
    const unasked: Partial<Form> = {}
    for (const field of Object.keys(own) as (keyof Form)[]) {
      if (!start || !(field in record)) continue
      const former = start[field]
      own[field] = mergeValues(former, own[field], record[field], now => {
        clashes.push(now)
        if (!asked) unasked[field] = former
      }) as Form[keyof Form]
    }
    if (start) start = { ...start, ...deepCopy(record), ...unasked }
    form.value = { ...form.value, ...record, ...own }
    const still = written()
    began = Object.fromEntries(Object.entries(before).filter(([field]) => field in still)) as Partial<Form>
    return clashes
  }

  /**
   * Saves the form. `load` fetches the record that it changes: what others have changed meanwhile is taken over first,
   * and the user is asked to look where both have written something else.
   */
  async function send<Answer>(
    request: () => Promise<Answer>,
    load?: () => Promise<Partial<Form> | undefined>,
  ) {
    touch()
    const heard = withSameListener(request)
    if (load) {
      const record = await load()
      if (!record) return
      const clashes = merge(record, true)
      if (clashes.length) {
        const texts = new Set(clashes.filter(value => typeof value !== 'object').map(plainText))
        const others = [...texts].filter(isReadable).map(text => `\n他人的内容：${text}`)
        void ask(`内容已被他人修改，请核对后重新提交${others.join('')}`, { yes: '知道了', no: '' })
        return
      }
      // Sums follow the lines of both.
      await nextTick()
    }
    sent = deepCopy(written())
    isSent.value = true
    save()
    const answer = await submitForm(id, heard)
    // What is written from now on is saved anew.
    if (answer) {
      ;[id, sent] = [randomId(), {}]
      isSent.value = false
      save()
    }
    return answer
  }

  /** These fields are saved, and the page stays: the next record may have more in them. */
  function markSaved(fields: Partial<Form>) {
    if (start) start = { ...start, ...deepCopy(fields) }
    for (const field of Object.keys(fields) as (keyof Form)[]) delete began[field]
    renew()
  }

  const confirmLeave = useConfirmLeave(() => !saved && Object.keys(written()).length > 0, isSaving)
  return {
    restored: !!kept,
    isSent,
    touch,
    merge,
    changes,
    send,
    markSaved,
    confirmLeave,
    finish() {
      saved = true
      renew()
    },
  }
}
