import { defineStore } from 'pinia'
import type { WorkOrderDetail } from '@/api/records/workOrders'
import { pinia } from './session'

const workOrderStore = defineStore('workOrder', {
  state: () => ({
    /** The to-do on its way from the list to its page. */
    workOrderDetails: {} as object,
    /** What the cards in chats tell of, by id; `null` until it is there, and where it can't be had. */
    cardOrders: {} as Record<string, WorkOrderDetail | null>,
  }),
  actions: {
    SET_WORKORDERDETAILS(record: object) {
      this.workOrderDetails = record
    },
    async loadCardOrder(id: string) {
      if (id in this.cardOrders) return
      this.cardOrders[id] = null
      const { getWorkOrderInfo } = await import('@/api/workOrder')
      const answer = await getWorkOrderInfo(id)
      if (answer?.data) this.cardOrders[id] = answer.data
    },
  },
})

export const useWorkOrderStore = () => workOrderStore(pinia)
