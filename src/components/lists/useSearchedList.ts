import { ref, shallowRef, watch, type Ref } from 'vue'
import type { ServerResponse } from '@/api/request'
import { onPullDownRefresh, onShow, onRemoteChange } from '@/app/navigation/pageStack'
import {
  loadOrThrow,
  usePagedList,
  type ItemOf,
  type OptionsOf,
  type PagedRecords,
  type PageQuery,
} from './usePagedList'

interface SearchOptions<Form, Counts> {
  /** Fields of the form that are tabs. Changing one loads the list at once; other fields wait for `search`. */
  tabs?: (keyof Form)[]
  /** Loads the numbers on the tabs, whenever the list is loaded from the start. */
  count?: (form: Form) => Promise<Counts | undefined>
  /**
   * Functions that may change the form after the numbers on the tabs have loaded, before the records load. Key: the
   * changed tab, or "show" for a search or when the page is shown.
   */
  choose?: Partial<Record<keyof Form | 'show', (counts: Counts, form: Form) => Partial<Form> | undefined>>
}

type PlainList<Data, Row> = (
  load: (page: PageQuery) => Promise<ServerResponse<Data, Row> | undefined>,
  options: object,
) => PagedRecords<ItemOf<Data, Row>>

/**
 * A list with a search, filters, and tabs with numbers. `form` has all conditions; `search` applies them. After
 * changing a record, `list.reload()` updates the records and numbers.
 *
 *     const { form, list, counts, search } = useSearchedList(blankSearch, getExamineList, {
 *       id: 'workflowId',
 *       tabs: ['operation', 'status'],
 *       count: async () => (await workflowTotal())?.data.count,
 *     })
 */
export function useSearchedList<Form extends object, Data, Row, Counts = undefined>(
  blank: () => Form,
  load: (query: Form & PageQuery) => Promise<ServerResponse<Data, Row> | undefined>,
  { tabs = [], count, choose = {}, ...options }: SearchOptions<Form, Counts> & OptionsOf<ItemOf<Data, Row>>,
) {
  const form = ref(blank()) as Ref<Form>
  const counts = shallowRef<Counts>()
  /** Conditions of the shown records and their next pages. The user may already be typing others. */
  let appliedForm = form.value
  let prepared: Promise<void> | undefined
  let latestRun = 0

  const list = (usePagedList as PlainList<Data, Row>)(
    async page => {
      await (prepared ??= prepare('show'))
      return loadOrThrow(() => load({ ...appliedForm, ...page }))
    },
    { ...options, reloadOnShow: false },
  )

  const currentTabs = () => JSON.stringify(tabs.map(name => form.value[name]))
  let chosenTabs = currentTabs()

  async function prepare(reason?: keyof Form | 'show', conditions = form.value) {
    const thisRun = ++latestRun
    chosenTabs = currentTabs()
    const counting = count?.(conditions).then(answer => {
      if (thisRun === latestRun && answer !== undefined) counts.value = answer
      return answer
    })
    const rule = reason && choose[reason]
    const numbers = rule && (await counting)
    if (thisRun !== latestRun) return
    if (rule && numbers !== undefined) Object.assign(form.value, rule(numbers, form.value))
    // Removes the old records, so that the list of another tab starts at the top.
    if (chosenTabs !== currentTabs()) list.items = []
    chosenTabs = currentTabs()
    appliedForm = { ...conditions }
  }

  const { reload } = list
  function start(reason?: keyof Form | 'show', clear = false) {
    prepared = prepare(reason)
    return reload({ clear })
  }
  list.reload = ({ clear } = {}) => start(undefined, clear)

  watch(
    () => tabs.map(name => form.value[name]),
    (now, before) => {
      if (chosenTabs === currentTabs()) return
      void start(tabs[now.findIndex((value, index) => value !== before[index])], true)
    },
  )
  onShow(() => start('show'))
  onPullDownRefresh(() => list.reload())
  onRemoteChange(async () => {
    const running = prepared
    // A tab that was just selected is only applied when its numbers have loaded.
    await running
    if (!running || running !== prepared) return
    // Keeps the applied conditions while the user is typing others.
    prepared = prepare(undefined, appliedForm)
    return reload()
  })

  return { form, list, counts, search: () => start('show', true) }
}
