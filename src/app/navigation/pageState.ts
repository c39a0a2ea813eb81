import { getCurrentInstance, inject, nextTick, onMounted, onUnmounted, type InjectionKey } from 'vue'
import { getPageValues, savePageValue } from '@/platform/pageStorage'
import { userKey, openForAnswer, stack, usePage, type AwaitedAnswer, type OpenPage } from './pageStack'

/** What the calling component's page keeps for its user over a reload of the app, until it is left. */
export function usePageState<Value>(name: string) {
  const page = usePage()
  const entry = userKey(`${page?.record.path} ${name}`)
  return {
    restored: page && (getPageValues(page.position)[entry] as Value | undefined),
    persist(value: Value) {
      if (page && stack.includes(page)) savePageValue(page.position, entry, value)
    },
  }
}

const awaitedAt = (position: number) =>
  getPageValues(position)[userKey('awaited')] as AwaitedAnswer | undefined

/** Whether another page has answered to one that was made anew, and whose field has yet to take it. */
export const hasAnswer = (page?: OpenPage) => !!page && 'answer' in (awaitedAt(page.position) ?? {})

/** Identifies the form that a field belongs to. */
export const formKey: InjectionKey<string> = Symbol('form')

/** Identifies the page, and the field and form on it, that opened the calling component's page. */
export function useOpener() {
  const position = usePage()!.position - 1
  const opener = stack.find(page => page.position === position)
  const { place, form } = awaitedAt(position) ?? {}
  return [opener?.record.path, opener?.props, place, form]
}

/**
 * `openForAnswer` for a field. `take` gets the answer, also when the app was reloaded while the other page stood:
 * then the page of the field is made anew, and the field in the same place takes it.
 */
export function usePageAnswer<Answer>(take: (answer: Answer) => void) {
  const page = usePage()
  const field = getCurrentInstance()!
  const form = inject(formKey, undefined)
  const entry = userKey('awaited')
  const place = () => {
    const elements = [...(page?.awaitingFields ?? [])].map(({ proxy }) => proxy?.$el as Node)
    const own = field.proxy?.$el as Node
    return elements.filter(one => one.compareDocumentPosition(own) & Node.DOCUMENT_POSITION_FOLLOWING).length
  }

  page?.awaitingFields.add(field)
  onMounted(async () => {
    const awaited = page && awaitedAt(page.position)
    if (!awaited || !('answer' in awaited)) return
    await nextTick()
    if (awaited.place !== place()) return
    savePageValue(page.position, entry, undefined)
    take(awaited.answer as Answer)
  })
  onUnmounted(() => page?.awaitingFields.delete(field))

  return async (path: string, query?: Record<string, unknown>) => {
    if (page) savePageValue(page.position, entry, { path, place: place(), form } satisfies AwaitedAnswer)
    const answer = await openForAnswer<Answer>(path, query)
    if (page) savePageValue(page.position, entry, undefined)
    if (answer !== undefined) take(answer)
    return answer
  }
}
