import { defineStore } from 'pinia'
import type { PushNotice } from '@/api/records/push'
import { sessionRecord, sessionToken } from '@/api/currentSession'
import type { ImConfig, SessionRecord } from '@/api/records/session'
import type { Candidate } from '@/app/candidates'
import { serverConfig } from '@/platform/settings'
import { localClear, localSave } from '@/platform/storage'
import { pinia, resetStores } from './session'

/** Someone found by a search or picked for a task; the pages that share the list say which fields they use. */
export type PickedUser = Record<string, unknown>

/** Fetched once a session begins: a sign-out without a line finds it there. */
export const loadFiles = () => import('@/platform/files')

const noAccount: ImConfig = { sdkAppid: '', userSig: '' }

const rootStore = defineStore('root', {
  state: () => ({
    base: sessionRecord,
    token: sessionToken,
    /** The chat service has accepted the login. */
    isTimLogin: false,
    /** The chat client has its data and can be asked. */
    isTimSDKReady: false,
    serachUserList: [] as Candidate[],
    cid: '',
    conversationCount: { backlog: 0, emphasis: 0, workflow: 0 },
    toastNotifierList: [] as PushNotice[],
    emailCount: 0,
    workOrderCount: 0,
    registerID: '',
  }),
  getters: {
    imConfig: (state): ImConfig => state.base?.imConfig ?? { ...noAccount },
    user: state => state.base?.user,
    ipConf: () => ({ apiBaseUrl: serverConfig.apiBaseUrl, webViewUrl: serverConfig.webViewUrl }),
    backUrl: () => ({ apiBackUrl: serverConfig.apiBackUrl }),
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
    setTimLogin(flag: boolean) {
      this.isTimLogin = flag
    },
    setTimSDKReady(flag: boolean) {
      this.isTimSDKReady = flag
    },
    setConversationCount(counts: Partial<Record<'backlog' | 'emphasis' | 'workflow', number | null>>) {
      for (const key of Object.keys(counts) as (keyof typeof counts)[])
        this.conversationCount[key] = counts[key] || 0
    },
    setToastNotifier(notice: PushNotice) {
      this.toastNotifierList.push(notice)
    },
    removeToastNotifier({ messageID }: { messageID: string }) {
      this.toastNotifierList = this.toastNotifierList.filter(notice => notice.messageID !== messageID)
    },
    setEmailCount(count: number) {
      this.emailCount = count
    },
    setWorkOrderCount(count: number) {
      this.workOrderCount = count
    },
    setRegisterID(id: string) {
      this.registerID = id
    },
    setSerachUserList(list: Candidate[]) {
      this.serachUserList = list
    },
  },
})

/** Also works outside components: the app has one store. */
export const useRootStore = () => rootStore(pinia)
