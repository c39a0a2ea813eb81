import { noticeConversation } from '@/api/records/push'
import type { ImConfig } from '@/api/records/session'
import { getInfo } from '@/api/session'
import { emitAppEvent } from '@/app/events'
import { useChatStore } from '@/stores/chat'
import { useSignedIn } from '@/stores/signedIn'
import { chatService } from './client'
import { CODE, EVENT, type ChatFailure } from './client/types'
import { releaseUnsentFiles } from './client/unsentFiles'
import { followPages, updateConversationList, updateFriendApplication } from './conversations'
import { sendPendingCopies } from './serverCopies'
import { setLoggedInUser, currentClient, replaceClient } from './currentClient'
import { sendPendingNotices } from './pendingNotices'
import { removeNotices } from './systemNotices'
import { retryPendingRemovals } from './pendingRemovals'
import { isChangeNotice } from './isChangeNotice'

/** Begins the chat of a session record. */
export async function startChat(account: ImConfig, userCode = useSignedIn().user?.userCode ?? '') {
  const chat = useChatStore()
  const client = chatService.create({ SDKAppID: account.sdkAppid })
  client.on(EVENT.SDK_READY, () => (chat.isReady = true))
  client.on(EVENT.CONVERSATION_LIST_UPDATED, updateConversationList)
  client.on(EVENT.MESSAGE_RECEIVED, ({ data }) => data.some(isChangeNotice) && emitAppEvent('work'))
  client.on(EVENT.CONVERSATION_READ, ({ data: id }) =>
    removeNotices(about => noticeConversation(about) === id),
  )
  client.on(EVENT.MESSAGE_RECALLED, ({ data }) =>
    removeNotices(({ message }) => data.some(({ ID }) => ID === message)),
  )
  client.on(EVENT.FRIEND_LIST_UPDATED, updateConversationList)
  client.on(EVENT.FRIEND_APPLICATION_LIST_UPDATED, updateFriendApplication)
  client.on(EVENT.SIGNATURE_EXPIRED, renewSession)
  client.on(EVENT.NET_STATE_CHANGE, ({ data }) => followLine(data.state === 'connected'))
  followPages()
  replaceClient(client)
  chat.isLoggedIn = chat.isReady = false
  await logInToChat(account, userCode)
}

/** Milliseconds without a connection before the user is told. */
const shortBreak = 2000
let toldLater: ReturnType<typeof setTimeout> | undefined

function followLine(isConnected: boolean) {
  if (!isConnected) {
    toldLater ??= setTimeout(() => useChatStore().setOffline(true), shortBreak)
    return
  }
  clearTimeout(toldLater)
  toldLater = undefined
  useChatStore().setOffline(false)
  void sendPendingCopies()
  void sendPendingNotices()
  retryPendingRemovals()
}

/** Whose conversations the store holds. */
let listOwner = ''

/** Logs in with the client at hand. */
async function logInToChat({ userSig }: ImConfig, userID: string) {
  const client = currentClient()
  if (!client) return
  if (listOwner !== userID) useChatStore().setList([])
  listOwner = userID
  try {
    const login = client.login({ userID, userSig })
    setLoggedInUser(userID)
    await login
  } catch (error) {
    if (client !== currentClient()) return
    console.error('聊天登录失败', error)
    const { code } = error as ChatFailure
    // Happens after the server was moved without the file of its secret.
    const isUnknown = code === CODE.SIGNATURE_WRONG && !renewed
    if (code === CODE.SIGNATURE_EXPIRED || isUnknown) await renewSession()
    return
  }
  if (client === currentClient()) useChatStore().isLoggedIn = true
}

/** The last signature that ran out, so that a new session record is fetched only once for it. */
let renewed = ''
const nextTry = 10_000
/** The chat's signature has run out. The next session record brings a new one, and with it a new client. */
async function renewSession() {
  const store = useSignedIn()
  const { userSig } = store.imConfig
  if (renewed === userSig) return
  renewed = userSig
  const answer = await getInfo()
  const stands = () => store.imConfig.userSig === userSig
  if (answer && stands()) return store.setBase(answer.data)
  if (answer) return
  // The login waits for a line. Refused again, it leads back here.
  await new Promise(resolve => setTimeout(resolve, nextTry))
  if (!stands()) return
  renewed = ''
  await logInToChat(store.imConfig, store.user?.userCode ?? '')
}

/** Settles when the chat service has let the user go, or could not be reached. */
export const logOutOfChat = async () =>
  void (await currentClient()
    ?.logout()
    .catch(() => {}))

export function destroyChat() {
  replaceClient()
  releaseUnsentFiles()
  clearTimeout(toldLater)
  toldLater = undefined
}
