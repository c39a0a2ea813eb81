import { reactive, watch } from 'vue'
import { usePageState } from '@/app/navigation/pageState'

/**
 * Keys of saved sections that are expanded for editing. Restored after a reload, so that the text editor can return a
 * text to them.
 */
export function useExpandedSections() {
  const { restored, persist } = usePageState<string[]>('opened')
  const expandedKeys = reactive(new Set(restored))
  watch(expandedKeys, () => persist([...expandedKeys]))
  return expandedKeys
}
