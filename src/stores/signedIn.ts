import { defineStore } from 'pinia'
import { sessionRecord, sessionToken } from '@/api/currentSession'
import type { ImConfig, SessionRecord } from '@/api/records/session'
import { localClear, localGet, localSave } from '@/platform/storage'
import { pinia, resetStores } from './pinia'

/** Loaded when a session begins, since signing out needs this module and must work offline. */
export const loadFilesModule = () => import('@/platform/files')

const noAccount: ImConfig = { sdkAppid: '', userSig: '' }

const signedInStore = defineStore('signedIn', {
  state: () => ({
    base: sessionRecord,
    token: sessionToken,
  }),
  getters: {
    imConfig: (state): ImConfig => state.base?.imConfig ?? { ...noAccount },
    user: state => state.base?.user,
  },
  actions: {
    setToken(token: string) {
      this.token = token
      localSave('token', token)
    },
    setBase(base: SessionRecord) {
      this.base = base
      // Another window may have ended this session or begun the next one, to which this record doesn't belong.
      if (localGet('token') === this.token) localSave('base', base)
    },
    /** Removes all data of the session. Data that `saveForUser` has stored stays. */
    clearBase(keptKey?: string) {
      localClear(keptKey)
      void loadFilesModule().then(({ removeFiles }) => removeFiles(), console.error)
      this.forget()
    },
    /** Ends the session in this window only. */
    forget() {
      resetStores()
      this.token = ''
      this.base = null
    },
    /**
     * Removes all data of the company. `token` and `base` stay until the next company replaces them. The token also
     * stays stored: without it, other windows would sign out.
     */
    leaveCompany() {
      const { token, base } = this
      this.clearBase('token')
      this.token = token
      this.base = base
    },
  },
})

export const useSignedIn = () => signedInStore(pinia)
