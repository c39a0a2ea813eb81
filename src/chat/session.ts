import { noticeConversation } from '@/api/records/push'
import type { ImConfig } from '@/api/records/session'
import { getInfo } from '@/api/session'
import { emitAppEvent } from '@/app/events'
import { useChatStore } from '@/stores/chat'
import { useSignedIn } from '@/stores/signedIn'
import { chatService } from './client'
import { CODE, EVENT, type ChatFailure } from './client/types'
import { releaseUnsentFiles } from './client/unsentFiles'
import { refreshAfterNavigation, updateConversationList, updateFriendApplication } from './conversations'
import { sendPendingCopies } from './serverCopies'
import { setLoggedInUser, currentClient, replaceClient } from './currentClient'
import { sendPendingNotices } from './pendingNotices'
import { removeNotices } from './systemNotices'
import { retryPendingRemovals } from './pendingRemovals'
import { isChangeNotice } from './isChangeNotice'

export async function startChat(account: ImConfig, userCode = useSignedIn().user?.userCode ?? '') {
  const chat = useChatStore()
  const client = chatService.create({ SDKAppID: account.sdkAppid })
  client.on(EVENT.SDK_READY, () => (chat.isReady = true))
  client.on(EVENT.CONVERSATION_LIST_UPDATED, updateConversationList)
  client.on(EVENT.MESSAGE_RECEIVED, ({ data }) => data.some(isChangeNotice) && emitAppEvent('work'))
  client.on(EVENT.CONVERSATION_READ, ({ data: id }) =>
    removeNotices(extras => noticeConversation(extras) === id),
  )
  client.on(EVENT.MESSAGE_RECALLED, ({ data }) =>
    removeNotices(({ message }) => data.some(({ ID }) => ID === message)),
  )
  client.on(EVENT.FRIEND_LIST_UPDATED, updateConversationList)
  client.on(EVENT.FRIEND_APPLICATION_LIST_UPDATED, updateFriendApplication)
  client.on(EVENT.SIGNATURE_EXPIRED, renewSession)
  client.on(EVENT.KICKED_OUT, renewSession)
  client.on(EVENT.NET_STATE_CHANGE, ({ data }) => handleConnection(data.state === 'connected'))
  refreshAfterNavigation()
  replaceClient(client)
  chat.isLoggedIn = chat.isReady = false
  await logInToChat(account, userCode)
}

/** In ms. Shorter interruptions aren't shown to the user. */
const offlineDelay = 2000
let offlineTimer: ReturnType<typeof setTimeout> | undefined

function handleConnection(isConnected: boolean) {
  if (!isConnected) {
    offlineTimer ??= setTimeout(() => useChatStore().setOffline(true), offlineDelay)
    return
  }
  clearTimeout(offlineTimer)
  offlineTimer = undefined
  useChatStore().setOffline(false)
  void sendPendingCopies()
  void sendPendingNotices()
  retryPendingRemovals()
}

/** User code of the user whose conversations are in the store. */
let listOwner = ''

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
    // The service doesn't know the signature if its server was moved without the secret key file.
    const isUnknown = code === CODE.SIGNATURE_WRONG && !expiredSignature
    if (code === CODE.SIGNATURE_EXPIRED || isUnknown) await renewSession()
    return
  }
  if (client === currentClient()) useChatStore().isLoggedIn = true
}

/** The last refused signature, so that the session is loaded again only once for it. */
let expiredSignature = ''
const retryDelay = 10_000
/** Loads the session again to get a valid signature for the chat. That also starts a new chat client. */
async function renewSession() {
  const store = useSignedIn()
  const { userSig } = store.imConfig
  if (expiredSignature === userSig) return
  expiredSignature = userSig
  const answer = await getInfo()
  const isCurrent = () => store.imConfig.userSig === userSig
  if (answer && isCurrent()) return store.setBase(answer.data)
  if (answer) return
  // Logs in again after a delay. If the login is refused again, this function runs again.
  await new Promise(resolve => setTimeout(resolve, retryDelay))
  if (!isCurrent()) return
  expiredSignature = ''
  await logInToChat(store.imConfig, store.user?.userCode ?? '')
}

/** Resolves after the logout, also if the chat service can't be reached. */
export const logOutOfChat = async () =>
  void (await currentClient()
    ?.logout()
    .catch(() => {}))

export function destroyChat() {
  replaceClient()
  releaseUnsentFiles()
  clearTimeout(offlineTimer)
  offlineTimer = undefined
}
