import { computed, shallowRef } from 'vue'
import type { CloudFile } from '@/api/records/cloud'

const nothing: ReadonlySet<string> = new Set()

/** Which files of a list are ticked. */
export function useSelection(files: () => readonly CloudFile[]) {
  /** By their `pkid`. */
  const ticked = shallowRef(nothing)
  const isSelected = ({ pkid }: CloudFile) => ticked.value.has(pkid)
  const selected = computed(() => files().filter(isSelected))
  return {
    selected,
    allSelected: computed(() => selected.value.length === files().length),
    isSelected,
    select(files: readonly CloudFile[], isTicked: boolean) {
      const next = new Set(ticked.value)
      for (const { pkid } of files) next[isTicked ? 'add' : 'delete'](pkid)
      ticked.value = next
    },
    clear: () => void (ticked.value = nothing),
  }
}
