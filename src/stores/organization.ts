import { defineStore } from 'pinia'
import { markRaw } from 'vue'
import { sessionToken } from '@/api/currentSession'
import { getOrganizing } from '@/api/people'
import type { OrganizationNode } from '@/api/records/people'
import type { ChatContact } from '@/app/people/chatContacts'
import { localGet, localSave } from '@/platform/storage'
import { pinia } from './pinia'

/** The question to the server that waits for its answer. Nothing that shows may follow it: it would ask for ever. */
let asked: { token: string; answer: Promise<OrganizationNode[] | undefined> } | undefined

const organizationStore = defineStore('organization', {
  state: () => ({
    /** Replaced as a whole, never changed inside: large companies would pay for every node watched. */
    organizationList: markRaw(localGet<OrganizationNode[]>('organizationList') ?? []),
    /** Everybody whom searches go through: colleagues and friends. */
    candidates: markRaw([] as ChatContact[]),
  }),
  actions: {
    setOrganizationList(list: OrganizationNode[]) {
      this.organizationList = markRaw(list)
    },
    /** Yields the company as it is now; nothing after a failure. The fields of a form ask all at once. */
    fetchOrganizationList() {
      if (asked?.token === sessionToken.value) return asked.answer
      const answer = this.askForList().finally(() => (asked = undefined))
      asked = { token: sessionToken.value, answer }
      return answer
    },
    async askForList() {
      const answer = await getOrganizing()
      if (!answer) return
      const list = answer.data ?? []
      // An equal list would have every page draw a large company anew.
      if (JSON.stringify(list) !== JSON.stringify(this.organizationList)) {
        this.setOrganizationList(list)
        localSave('organizationList', list)
      }
      return this.organizationList
    },
  },
})

export const useOrganizationStore = () => organizationStore(pinia)
