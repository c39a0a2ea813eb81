import { get, post } from '@/api/request'
import type { SessionRecord } from '@/api/records/session'
import { useRootStore } from '@/stores/root'
import { hideLoading, showLoading } from './notices'
import { entryPage, relaunch, replacePage, signInPage } from './pageStack'
import { pages } from './pageTable'

/** The chat gets this long after the session record came, before the tab page shows. */
const chatHeadStart = 1500

/**
 * Begins a session with the token of a sign-in and opens the tab page.
 * Without a session record there is no session: then the sign-in page shows, and keeps what was typed.
 */
export async function startSession(token: string, openTabPage: typeof replacePage = replacePage) {
  const store = useRootStore()
  store.setToken(token)
  const answer = await get<SessionRecord>('/getInfo', { cid: store.cid })
  if (store.token !== token) return false
  if (!answer) {
    store.clearBase()
    return false
  }
  void showLoading()
  store.setBase(answer.data)
  // The tab page loads while the chat signs in.
  void pages.get(entryPage)?.component()
  await new Promise(resolve => setTimeout(resolve, chatHeadStart))
  await openTabPage(entryPage).finally(hideLoading)
  return true
}

/** Moves the session to another company of the same person. Nothing changes when the server refuses. */
export async function switchCompany(companyId: string) {
  const answer = await post<string>('/switchCompany', { companyId })
  return !!answer && startSession(answer.data, relaunch)
}

/** Ends the session on this phone. */
export async function signOut() {
  useRootStore().clearBase()
  await relaunch(signInPage)
}
