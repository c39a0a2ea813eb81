import { requestEvents } from '@/api/request'
import { changeSwitchCompany, endSession, getInfo } from '@/api/session'
import { toast, hideLoading, toastInTurn, showLoading, sysToast } from '@/app/toasts'
import { entryPage, relaunch, replacePage, topPage } from '@/app/navigation/pageStack'
import { findPage } from '@/app/navigation/pageTable'
import { wait } from '@/app/timing'
import { onOnline } from '@/platform/network'
import { clearUserData, localGet, localRemove, localSave } from '@/platform/storage'
import { useSignedIn } from '@/stores/signedIn'

/** Milliseconds between the session record and the tab page. The chat signs in meanwhile. */
const chatHeadStart = 1500

/** Fetches the tab page's code before it is wanted: on a slow line the sign-in would wait for it. */
export async function preloadTabPage() {
  try {
    await (await findPage(entryPage))?.component()
  } catch {
    // It is fetched again when the page opens.
  }
}

/** Begins a session with the token of a sign-in. Without its record there is none. */
export async function beginSession(token: string) {
  const store = useSignedIn()
  store.setToken(token)
  const record = getInfo()
  // After the record's request, so that on a slow line the record comes first.
  void preloadTabPage()
  void import('@/stores/organization').then(stores => stores.useOrganizationStore().fetchOrganizationList())

  const answer = await record
  if (!answer) {
    await hideLoading()
    store.clearBase()
    return false
  }
  store.setBase(answer.data)
  void tellLeftSession()
  import('./unreadKnowledge').then(unread => unread.loadUnreadArticles()).catch(console.error)
  return true
}

/** Begins a session and opens the tab page. When it can't begin, the sign-in page stays, with what was typed. */
export async function enterApp(token: string, openTabPage: typeof replacePage = replacePage) {
  if (!(await beginSession(token))) return false
  void showLoading()
  await wait(chatHeadStart)
  // Signed out meanwhile, from another window or by the server.
  const stands = useSignedIn().token === token
  const opened = stands && (await openTabPage(entryPage))
  await hideLoading()
  if (stands && !opened) toast('网络错误，请重试！')
  return opened
}

/** Signs the phone out of chat and push. It waits 3 s at most for the chat service. */
async function leaveChat() {
  const [{ stopNotices }, { logOutOfChat, destroyChat }] = await Promise.all([
    import('@/chat/pushNotices'),
    import('@/chat/session'),
  ])
  stopNotices()
  await Promise.race([logOutOfChat(), wait(3000)])
  destroyChat()
}

/** Moves the session to another company of the same person. Nothing changes when the server refuses. */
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

/** Where the id of a session waits that was left, until the server knows. */
const leftSession = 'leftSession'
const firstPause = 2000
const longestPause = 60_000
let nextTry: ReturnType<typeof setTimeout> | undefined

/** The server may be away while the phone has a line: then nothing says when it is back. */
async function tellLeftSession(pause = firstPause) {
  clearTimeout(nextTry)
  const id = localGet<string>(leftSession)
  if (!id) return
  if (!(await endSession(id))) {
    clearTimeout(nextTry)
    nextTry = setTimeout(() => void tellLeftSession(Math.min(2 * pause, longestPause)), pause)
  }
  // Another one may have been left meanwhile.
  else if (localGet(leftSession) === id) localRemove(leftSession)
}

/** Ends the session. The app then leaves chat and push, and opens the sign-in page. */
export function signOut() {
  const store = useSignedIn()
  const { sessionId: id, user } = store.base ?? {}
  store.clearBase()
  if (user) clearUserData(user.userCode)
  // Kept before it is told: the line may come back before the request has failed.
  if (id) localSave(leftSession, id)
  void tellLeftSession()
}

/** Milliseconds from the notice that the session is over to the sign-in page. */
const timeToRead = 2000
let expired = ''

/** Opens the sign-in page once, however many requests report that the session is over; never after a new sign-in. */
async function endExpired({ token, text }: { token: string; text?: string }) {
  const store = useSignedIn()
  if (store.token !== token || expired === token) return
  expired = token
  toast(text || '请重新登录，登录已过期')
  await wait(timeToRead)
  expired = ''
  if (store.token === token) store.clearBase()
}

/** Tells the user of requests that failed, and ends the session once the server has, or there once the phone has. */
export function handleRequestEvents() {
  requestEvents.on('failed', ([text, next]) => (next ? void toastInTurn(text, next) : toast(text)))
  requestEvents.on('refused', () => void topPage()?.run('refused'))
  requestEvents.on('sessionOver', endExpired)
  onOnline(() => void tellLeftSession())
  void tellLeftSession()
}

/** A session lasts for months: name, department and rights of its user may have changed since the app was closed. */
export async function refreshUser() {
  const store = useSignedIn()
  const { token } = store
  const answer = token && (await getInfo(undefined, { quiet: true }))
  if (!answer || store.token !== token || !store.base) return
  const { user, timeZone } = answer.data
  store.setBase({ ...store.base, user, timeZone })
}

/** Deletes the signed-in user's account, and with it the session. */
export async function deleteAccount() {
  const { logoutDelete } = await import('@/api/crm')
  if (!(await logoutDelete())) return false
  void sysToast('注销成功', 'none', 2000)
  await wait(1000)
  signOut()
  return true
}
