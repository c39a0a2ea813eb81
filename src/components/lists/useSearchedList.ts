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
  /** Fields of the form that are tabs: another one shows its records at once, the other fields wait for `search`. */
  tabs?: (keyof Form)[]
  /** The numbers on the tabs, asked for whenever the list begins anew. */
  count?: (form: Form) => Promise<Counts | undefined>
  /**
   * Sets further fields once the numbers are there, and before the records are asked for: by the tab that was
   * tapped, or by "show" when the page comes up or is searched.
   */
  choose?: Partial<Record<keyof Form | 'show', (counts: Counts, form: Form) => Partial<Form> | undefined>>
}

type PlainList<Data, Row> = (
  load: (page: PageQuery) => Promise<ServerResponse<Data, Row> | undefined>,
  options: object,
) => PagedRecords<ItemOf<Data, Row>>

/**
 * A list under tabs with numbers, a search and filters. All conditions stand in `form`, which the page's fields
 * change; `search` shows what they find. After an action on a record `list.reload()` renews records and numbers.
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
  /** The conditions of the records that show: what is typed meanwhile does not mix into their next pages. */
  let asked = form.value
  let ready: Promise<void> | undefined
  let run = 0

  const list = (usePagedList as PlainList<Data, Row>)(
    async page => {
      await (ready ??= begin('show'))
      return loadOrThrow(() => load({ ...asked, ...page }))
    },
    { ...options, reloadOnShow: false },
  )

  const tabsNow = () => JSON.stringify(tabs.map(name => form.value[name]))
  let chosenTabs = tabsNow()

  async function begin(reason?: keyof Form | 'show', conditions = form.value) {
    const mine = ++run
    chosenTabs = tabsNow()
    const counting = count?.(conditions).then(answer => {
      if (mine === run && answer !== undefined) counts.value = answer
      return answer
    })
    const rule = reason && choose[reason]
    const numbers = rule && (await counting)
    if (mine !== run) return
    if (rule && numbers !== undefined) Object.assign(form.value, rule(numbers, form.value))
    // The records of another tab start at the top of the list.
    if (chosenTabs !== tabsNow()) list.items = []
    chosenTabs = tabsNow()
    asked = { ...conditions }
  }

  const { reload } = list
  function start(reason?: keyof Form | 'show', clear = false) {
    ready = begin(reason)
    return reload({ clear })
  }
  list.reload = ({ clear } = {}) => start(undefined, clear)

  watch(
    () => tabs.map(name => form.value[name]),
    (now, before) => {
      if (chosenTabs === tabsNow()) return
      void start(tabs[now.findIndex((value, index) => value !== before[index])], true)
    },
  )
  onShow(() => start('show'))
  onPullDownRefresh(() => list.reload())
  onRemoteChange(() => {
    if (!ready) return
    // Without what somebody is just typing.
    ready = begin(undefined, asked)
    return reload()
  })

  return { form, list, counts, search: () => start('show', true) }
}
