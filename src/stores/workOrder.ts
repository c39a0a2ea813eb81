import { defineStore } from 'pinia'
import { withRefusal } from '@/api/refusals'
import type { WorkOrderDetail } from '@/api/records/workOrders'
import { pinia } from './pinia'

/** The page that last asked for the work order of a card. */
const askedFrom = new Map<string, object>()

const workOrderStore = defineStore('workOrder', {
  state: () => ({
    /** What the cards in chats tell of, by `workOrderDetailId`; `null` for one that can't be read. */
    cardOrders: {} as Record<string, WorkOrderDetail | null>,
  }),
  actions: {
    /** Asks once from each chat page. What is known stays until the answer is there. */
    async loadCardOrder(id: string, page: object = {}) {
      if (askedFrom.get(id) === page) return
      askedFrom.set(id, page)
      const { getCardOrder } = await import('@/api/workOrder')
      const { answer, refused } = await withRefusal(() => getCardOrder(id))
      if (answer || refused) this.cardOrders[id] = answer?.data ?? null
      else this.cardOrders[id] ??= null
    },
  },
})

export const useWorkOrderStore = () => workOrderStore(pinia)
