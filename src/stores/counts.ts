import { defineStore } from 'pinia'
import { pinia } from './pinia'

const countsStore = defineStore('counts', {
  state: () => ({
    /** Approvals that wait for the user's decision. */
    approvals: 0,
    unreadMails: 0,
    /** Articles of the company's knowledge base. */
    unreadArticles: 0,
    workOrders: 0,
  }),
})

export const useCountsStore = () => countsStore(pinia)
