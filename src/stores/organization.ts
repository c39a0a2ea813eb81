import { defineStore } from 'pinia'
import { markRaw } from 'vue'
import { sessionToken } from '@/api/currentSession'
import { getOrganizing } from '@/api/people'
import type { OrganizationNode } from '@/api/records/people'
import type { ChatContact } from '@/app/people/chatContacts'
import { localGet, localSave } from '@/platform/storage'
import { pinia } from './pinia'

/** The running request. Not in the state, or components would depend on it and load the organisation endlessly. */
let pending: { token: string; request: Promise<OrganizationNode[] | undefined> } | undefined

const organizationStore = defineStore('organization', {
  state: () => ({
    /** Always replaced as a whole: reactive nodes would make large companies slow. */
    organizationList: markRaw(localGet<OrganizationNode[]>('organizationList') ?? []),
    /** Colleagues and friends. */
    candidates: markRaw([] as ChatContact[]),
  }),
  actions: {
    setOrganizationList(list: OrganizationNode[]) {
      this.organizationList = markRaw(list)
    },
    /** Loads the organisation tree. Returns nothing after an error. Simultaneous calls share a request. */
    fetchOrganizationList() {
      if (pending?.token === sessionToken.value) return pending.request
      const request = this.requestList().finally(() => (pending = undefined))
      pending = { token: sessionToken.value, request }
      return request
    },
    async requestList() {
      const answer = await getOrganizing()
      if (!answer) return
      const list = answer.data ?? []
      // Replacing an equal list would render large companies again on all pages.
      if (JSON.stringify(list) !== JSON.stringify(this.organizationList)) {
        this.setOrganizationList(list)
        localSave('organizationList', list)
      }
      return this.organizationList
    },
  },
})

export const useOrganizationStore = () => organizationStore(pinia)
