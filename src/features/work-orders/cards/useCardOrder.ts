import { computed } from 'vue'
import { usePage } from '@/app/pageStack'
import { useWorkOrderStore } from '@/stores/workOrder'

/**
 * The work order that a card in a chat tells of, as it is now. It is loaded once, however often the card is
 * drawn; after a failure the next chat that opens asks again.
 */
export function useCardOrder(id: string) {
  const store = useWorkOrderStore()
  void store.loadCardOrder(id, usePage())
  return computed(() => store.cardOrders[id] ?? undefined)
}
