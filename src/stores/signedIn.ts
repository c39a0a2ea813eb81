import { defineStore } from 'pinia'
import { sessionRecord, sessionToken } from '@/api/currentSession'
import type { ImConfig, SessionRecord } from '@/api/records/session'
import { localClear, localSave } from '@/platform/storage'
import { pinia, resetStores } from './pinia'

/** Fetched once a session begins: a sign-out without a line finds it there. */
export const loadFiles = () => import('@/platform/files')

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
      localSave('base', base)
    },
    /** Signs out: nothing of the session is left on the phone or in the app. */
    clearBase() {
      localClear()
      void loadFiles().then(({ removeFiles }) => removeFiles(), console.error)
      resetStores()
      this.token = ''
      this.base = null
    },
    /** Leaves a company: token and record alone stay, until those of the next one replace them. */
    leaveCompany() {
      const { token, base } = this
      this.clearBase()
      this.token = token
      this.base = base
    },
  },
})

/** Also works outside components: the app has one store. */
export const useSignedIn = () => signedInStore(pinia)
