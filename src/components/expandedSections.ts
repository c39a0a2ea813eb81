import { reactive, watch } from 'vue'
import { usePageState } from '@/app/navigation/pageState'

/** The keys of saved parts that are being changed. They are open again after a reload, when the editor's text comes back to one. */
export function useExpandedSections() {
  const { restored, persist } = usePageState<string[]>('opened')
  const opened = reactive(new Set(restored))
  watch(opened, () => persist([...opened]))
  return opened
}
