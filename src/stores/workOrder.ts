import { defineStore } from 'pinia'
import { withRefusal } from '@/api/refusals'
import type { WorkOrderDetail } from '@/api/records/workOrders'
import { pinia } from './pinia'

/** The last chat page that loaded a work order, by `workOrderDetailId`. */
const loadingPages = new Map<string, object>()

const workOrderStore = defineStore('workOrder', {
  state: () => ({
    /** Work orders for cards in chats, by `workOrderDetailId`; `null` if a work order could not be loaded. */
    cardOrders: {} as Record<string, WorkOrderDetail | null>,
  }),
  actions: {
    /** Loads a work order once for each opened chat page. The old data stays until the response arrives. */
    async loadCardOrder(id: string, page: object = {}) {
      if (loadingPages.get(id) === page) return
      loadingPages.set(id, page)
      const { getCardOrder } = await import('@/api/workOrder')
      const { answer, refused } = await withRefusal(() => getCardOrder(id))
      if (answer || refused) this.cardOrders[id] = answer?.data ?? null
      else {
        this.cardOrders[id] ??= null
        // Without a connection, the card loads the work order again when it is scrolled back into view.
        loadingPages.delete(id)
      }
    },
  },
})

export const useWorkOrderStore = () => workOrderStore(pinia)
