import { requestEvents } from '@/api/request'
import { changeSwitchCompany, endSession, getInfo } from '@/api/session'
import { toast, hideLoading, toastInTurn, showLoading, sysToast } from '@/app/toasts'
import { entryPage, relaunch, replacePage, topPage } from '@/app/navigation/pageStack'
import { findPage } from '@/app/navigation/pageTable'
import { wait } from '@/app/timing'
import { onOnline } from '@/platform/network'
import { clearUserData, localGet, localRemove, localSave } from '@/platform/storage'
import { useSignedIn } from '@/stores/signedIn'

/** Time for the chat to sign in before the page with the main tabs opens, in ms. */
const chatHeadStart = 1500

/** Loads the code of the page with the main tabs in advance, so that it doesn't delay the sign-in. */
export async function preloadTabPage() {
  try {
    await (await findPage(entryPage))?.component()
  } catch {
    // The code is loaded again when the page opens.
  }
}

/** Starts a session with the token of a sign-in. Returns `false` if the user's data can't be loaded. */
export async function beginSession(token: string) {
  const store = useSignedIn()
  store.setToken(token)
  const record = getInfo()
  // Requested after the user's data, which are needed first on a slow connection.
  void preloadTabPage()
  void import('@/stores/organization').then(stores => stores.useOrganizationStore().fetchOrganizationList())

  const answer = await record
  if (!answer) {
    await hideLoading()
    store.clearBase()
    return false
  }
  store.setBase(answer.data)
  void reportEndedSession()
  import('./unreadKnowledge').then(unread => unread.loadUnreadArticles()).catch(console.error)
  return true
}

/** Starts a session and opens the page with the main tabs. Returns whether that worked. */
export async function enterApp(token: string, openTabPage: typeof replacePage = replacePage) {
  if (!(await beginSession(token))) return false
  void showLoading()
  await wait(chatHeadStart)
  // The session may have ended in the meantime, on the server or in another window.
  const isCurrent = useSignedIn().token === token
  const opened = isCurrent && (await openTabPage(entryPage))
  await hideLoading()
  if (isCurrent && !opened) toast('网络错误，请重试！')
  return opened
}

/** Signs out of chat and push notifications. Waits at most 3 s for the chat service. */
async function leaveChat() {
  const [{ stopNotices }, { logOutOfChat, destroyChat }] = await Promise.all([
    import('@/chat/pushNotices'),
    import('@/chat/session'),
  ])
  stopNotices()
  await Promise.race([logOutOfChat(), wait(3000)])
  destroyChat()
}

/** Switches to another company of the same person. Does nothing if the server refuses. */
export async function switchCompany(companyId: string) {
  void showLoading()
  const answer = await changeSwitchCompany({ companyId })
  if (!answer) {
    await hideLoading()
    return false
  }
  await leaveChat()
  useSignedIn().leaveCompany()
  return enterApp(answer.data, relaunch)
}

/** Storage key for the id of a session that was ended on the phone, until the server knows. */
const endedSessionKey = 'leftSession'
const firstRetryDelay = 2000
const maxRetryDelay = 60_000
let retryTimer: ReturnType<typeof setTimeout> | undefined

/** Tells the server which session has ended on the phone. Retries, because nothing reports when the server is back. */
async function reportEndedSession(pause = firstRetryDelay) {
  clearTimeout(retryTimer)
  const id = localGet<string>(endedSessionKey)
  if (!id) return
  if (!(await endSession(id))) {
    clearTimeout(retryTimer)
    retryTimer = setTimeout(() => void reportEndedSession(Math.min(2 * pause, maxRetryDelay)), pause)
  }
  // Another session may have ended in the meantime.
  else if (localGet(endedSessionKey) === id) localRemove(endedSessionKey)
}

/** Ends the session. The app then signs out of chat and push, and opens the sign-in page. */
export function signOut() {
  const store = useSignedIn()
  const { sessionId: id, user } = store.base ?? {}
  store.clearBase()
  if (user) clearUserData(user.userCode)
  // Stored before the request, so that it can be repeated as soon as the phone is online.
  if (id) localSave(endedSessionKey, id)
  void reportEndedSession()
}

/** Time between the message about an expired session and the sign-in page, in ms. */
const messageTime = 2000
let expiredToken = ''

/**
 * Opens the sign-in page once, even if many requests report that the session has expired. Does nothing after a new
 * sign-in.
 */
async function endExpired({ token, text }: { token: string; text?: string }) {
  const store = useSignedIn()
  if (store.token !== token || expiredToken === token) return
  expiredToken = token
  toast(text || '请重新登录，登录已过期')
  await wait(messageTime)
  expiredToken = ''
  if (store.token !== token) return
  const storedToken = localGet<string>('token') ?? token
  if (storedToken === token) store.clearBase()
  // Another window has stored a new session, which this one takes over when it is complete.
  else store.forget()
}

/** Shows the errors of failed requests. Makes sessions end both on the phone and on the server. */
export function handleRequestEvents() {
  requestEvents.on('failed', ([text, next]) => (next ? void toastInTurn(text, next) : toast(text)))
  requestEvents.on('refused', () => void topPage()?.run('refused'))
  requestEvents.on('sessionOver', endExpired)
  onOnline(() => void reportEndedSession())
  void reportEndedSession()
}

/** Updates the user's name, department, rights and server address, which may have changed since the app was closed. */
export async function refreshUser() {
  const store = useSignedIn()
  const { token } = store
  const answer = token && (await getInfo(undefined, { quiet: true }))
  if (!answer || store.token !== token || !store.base) return
  const { user, timeZone, urlPrefix } = answer.data
  store.setBase({ ...store.base, user, timeZone, urlPrefix })
}

export async function deleteAccount() {
  const { logoutDelete } = await import('@/api/crm')
  if (!(await logoutDelete())) return false
  // Otherwise the chat would reconnect, and a message would say that the session has expired.
  await leaveChat()
  void sysToast('注销成功', 'none', 2000)
  await wait(1000)
  signOut()
  return true
}
