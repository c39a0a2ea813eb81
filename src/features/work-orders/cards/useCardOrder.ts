import { computed } from 'vue'
import { useWorkOrderStore } from '@/stores/workOrder'

/** The work order that a card tells of, as it is now. It is loaded once, however often the card is drawn. */
export function useCardOrder(id: string) {
  const store = useWorkOrderStore()
  void store.loadCardOrder(id)
  return computed(() => store.cardOrders[id] ?? undefined)
}
