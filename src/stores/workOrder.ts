import { defineStore } from 'pinia'
import { pinia } from './session'

const workOrderStore = defineStore('workOrder', {
  state: () => ({
    /** The to-do on its way from the list to its page. */
    workOrderDetails: {} as object,
  }),
  actions: {
    SET_WORKORDERDETAILS(record: object) {
      this.workOrderDetails = record
    },
  },
})

export const useWorkOrderStore = () => workOrderStore(pinia)
