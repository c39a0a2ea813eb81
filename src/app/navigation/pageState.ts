import { getCurrentInstance, inject, nextTick, onMounted, onUnmounted, type InjectionKey } from 'vue'
import { getPageValues, savePageValue } from '@/platform/pageStorage'
import {
  userKey,
  openForAnswer,
  stack,
  topPage,
  usePage,
  type AwaitedAnswer,
  type OpenPage,
} from './pageStack'

/** Page state that survives a reload of the app. Only for the current user, and until the page is closed. */
export function usePageState<Value>(name: string) {
  const page = usePage()
  const key = userKey(`${page?.record.path} ${name}`)
  return {
    restored: page && (getPageValues(page.position)[key] as Value | undefined),
    persist(value: Value) {
      if (page && stack.includes(page)) savePageValue(page.position, key, value)
    },
  }
}

const awaitedAt = (position: number) =>
  getPageValues(position)[userKey('awaited')] as AwaitedAnswer | undefined

/** Whether another page has answered after a reload, and the answer still waits for its field on this page. */
export const hasAnswer = (page?: OpenPage) => !!page && 'answer' in (awaitedAt(page.position) ?? {})

/** Identifies the form that contains a field. */
export const formKey: InjectionKey<string> = Symbol('form')

/** Identifies the field that opened this page: path and props of its page, its index there, and its form. */
export function useOpener() {
  const position = usePage()!.position - 1
  const opener = stack.find(page => page.position === position)
  const { place, form } = awaitedAt(position) ?? {}
  return [opener?.record.path, opener?.props, place, form]
}

/**
 * Returns a function that opens a page and passes its answer to `onAnswer`. If the app is reloaded while that page is
 * open, the field with the same index on the reloaded page gets the answer.
 */
export function usePageAnswer<Answer>(onAnswer: (answer: Answer) => void) {
  const page = usePage()
  const field = getCurrentInstance()!
  const form = inject(formKey, undefined)
  const key = userKey('awaited')
  const fieldIndex = () => {
    const elements = [...(page?.awaitingFields ?? [])].map(({ proxy }) => proxy?.$el as Node)
    const ownElement = field.proxy?.$el as Node
    return elements.filter(one => one.compareDocumentPosition(ownElement) & Node.DOCUMENT_POSITION_FOLLOWING)
      .length
  }

  page?.awaitingFields.add(field)
  onMounted(async () => {
    const awaited = page && awaitedAt(page.position)
    if (!awaited || !('answer' in awaited)) return
    await nextTick()
    if (awaited.place !== fieldIndex()) return
    savePageValue(page.position, key, undefined)
    onAnswer(awaited.answer as Answer)
  })
  onUnmounted(() => page?.awaitingFields.delete(field))

  let latestRequest = 0
  return async (path: string, query?: Record<string, unknown>) => {
    // While the field was waiting for the server, the user may have left, or opened another page by a second tap.
    if (page && page !== topPage()) return undefined
    if (page) savePageValue(page.position, key, { path, place: fieldIndex(), form } satisfies AwaitedAnswer)
    const request = ++latestRequest
    const answer = await openForAnswer<Answer>(path, query)
    // A second tap while the page was loading has replaced the first request, and still waits for its answer.
    if (page && request === latestRequest) savePageValue(page.position, key, undefined)
    if (answer !== undefined) onAnswer(answer)
    return answer
  }
}
