import { computed } from 'vue'
import { usePage } from '@/app/navigation/pageStack'
import { useWorkOrderStore } from '@/stores/workOrder'

/** The work order for a card in a chat, or `null` if it can't be loaded. It is loaded once each time a chat opens. */
export function useCardOrder(id: string) {
  const store = useWorkOrderStore()
  void store.loadCardOrder(id, usePage())
  return computed(() => store.cardOrders[id])
}
