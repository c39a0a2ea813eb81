import { computed } from 'vue'
import { usePage } from '@/app/navigation/pageStack'
import { useWorkOrderStore } from '@/stores/workOrder'

/**
 * The work order that a card in a chat tells of: `null` when it can't be read. Each chat that opens asks for it once,
 * however often the card is drawn.
 */
export function useCardOrder(id: string) {
  const store = useWorkOrderStore()
  void store.loadCardOrder(id, usePage())
  return computed(() => store.cardOrders[id])
}
