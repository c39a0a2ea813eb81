import { reactive, watch } from 'vue'
import { useKept } from '@/app/kept'

/** The keys of saved parts that are being changed. They are open again after a reload, when the editor's text comes back to one. */
export function useOpenedParts() {
  const { kept, keep } = useKept<string[]>('opened')
  const opened = reactive(new Set(kept))
  watch(opened, () => keep([...opened]))
  return opened
}
