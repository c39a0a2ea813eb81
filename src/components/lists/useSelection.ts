import { computed, shallowRef } from 'vue'

const noIds: ReadonlySet<string> = new Set()

export function useSelection<Item>(items: () => readonly Item[], idOf: (item: Item) => string) {
  const ticked = shallowRef(noIds)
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
    clear: () => void (ticked.value = noIds),
  }
}

/** The ids are part of the URL, and proxies refuse longer URLs. */
const maxIdsPerRequest = 100

/** Sends a request for any number of items in batches, until one fails. Returns how many items were done. */
export async function inBatches<Item>(items: readonly Item[], run: (part: Item[]) => Promise<unknown>) {
  let done = 0
  while (done < items.length && (await run(items.slice(done, done + maxIdsPerRequest))))
    done += maxIdsPerRequest
  return Math.min(done, items.length)
}
