import { defineStore } from 'pinia'
import { pinia } from './pinia'

const countsStore = defineStore('counts', {
  state: () => ({
    /** Requests that wait for the user's decision. */
    approvals: 0,
    unreadMails: 0,
    /** Of the company's knowledge base. */
    unreadArticles: 0,
    workOrders: 0,
  }),
})

/** What waits for the user, as the badges of several pages show it. */
export const useCountsStore = () => countsStore(pinia)
