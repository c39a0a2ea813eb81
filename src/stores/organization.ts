import { defineStore } from 'pinia'
import { markRaw } from 'vue'
import { getOrganizing } from '@/api/people'
import type { OrganizationNode } from '@/api/records/people'
import { localGet, localSave } from '@/platform/storage'
import { pinia } from './session'

/** What the organisation's user picker starts with. */
export interface ActiveUserConf {
  /** Ids of the users shown as chosen, or records with them. */
  list: (string | { id: string })[]
  /** These can't be unticked. */
  nonCancel?: boolean
}

const organizationStore = defineStore('organization', {
  state: () => ({
    activeUserConf: { list: [], nonCancel: false } as ActiveUserConf,
    /** Replaced as a whole, never changed inside: large companies would pay for every node watched. */
    organizationList: markRaw(localGet<OrganizationNode[]>('organizationList') ?? []),
  }),
  actions: {
    SET_ACTIVEUSERCONF(conf: ActiveUserConf) {
      this.activeUserConf = conf
    },
    SET_RESETCONF() {
      this.activeUserConf = { list: [], nonCancel: false }
    },
    setOrganizationListList(list: OrganizationNode[]) {
      this.organizationList = markRaw(list)
    },
    /** Yields the company as it is now; nothing after a failure. */
    async fetchOrganizationList() {
      const answer = await getOrganizing()
      if (!answer) return
      const list = answer.data ?? []
      // An equal list would have every page draw a large company anew.
      if (JSON.stringify(list) !== JSON.stringify(this.organizationList)) {
        this.setOrganizationListList(list)
        localSave('organizationList', list)
      }
      return this.organizationList
    },
  },
})

export const useOrganizationStore = () => organizationStore(pinia)
