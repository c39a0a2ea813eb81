import { computed, shallowRef } from 'vue'

const nothing: ReadonlySet<string> = new Set()

/** Which items of a list are ticked. */
export function useSelection<Item>(items: () => readonly Item[], idOf: (item: Item) => string) {
  const ticked = shallowRef(nothing)
  const isSelected = (item: Item) => ticked.value.has(idOf(item))
  const selected = computed(() => items().filter(isSelected))
  function select(items: readonly Item[], isTicked: boolean) {
    const next = new Set(ticked.value)
    for (const item of items) next[isTicked ? 'add' : 'delete'](idOf(item))
    ticked.value = next
  }
  return {
    selected,
    allSelected: computed({
      get: () => selected.value.length > 0 && selected.value.length === items().length,
      set: isTicked => select(items(), isTicked),
    }),
    isSelected,
    select,
    clear: () => void (ticked.value = nothing),
  }
}

/** So many ids stand in one address: proxies refuse longer ones. */
const mostAtOnce = 100

/** Has a request done for any number of records. Tells for how many, in their order, it went well. */
export async function inBatches<Item>(items: readonly Item[], run: (part: Item[]) => Promise<unknown>) {
  let done = 0
  while (done < items.length && (await run(items.slice(done, done + mostAtOnce)))) done += mostAtOnce
  return Math.min(done, items.length)
}
