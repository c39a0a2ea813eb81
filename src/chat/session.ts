import type { ImConfig, SessionUser } from '@/api/records/session'
import { getInfo } from '@/api/session'
import { useChatStore } from '@/stores/chat'
import { useRootStore } from '@/stores/root'
import { chatService } from './client'
import { CODE, EVENT, type ChatFailure } from './client/types'
import { updateConversationList, updateFriendApplication } from './conversations'
import { announceLogin, currentClient, replaceClient } from './current'

export * from './conversations'
export { chatClient, onChat } from './current'
export * from './sending'

/** Begins the chat of a session record. */
export async function createTim(account: ImConfig, owner: { user?: Pick<SessionUser, 'userCode'> }) {
  const client = chatService.create({ SDKAppID: account.sdkAppid })
  const store = useRootStore()
  client.on(EVENT.SDK_READY, () => store.setTimSDKReady(true))
  client.on(EVENT.CONVERSATION_LIST_UPDATED, updateConversationList)
  client.on(EVENT.FRIEND_LIST_UPDATED, updateConversationList)
  client.on(EVENT.FRIEND_APPLICATION_LIST_UPDATED, updateFriendApplication)
  client.on(EVENT.SIGNATURE_EXPIRED, renewSession)
  replaceClient(client)
  store.setTimLogin(false)
  store.setTimSDKReady(false)
  await reSign(account, owner.user?.userCode ?? '')
}

/** Whose conversations the store holds. */
let listOwner = ''

/** Logs in with the client at hand. */
export async function reSign({ userSig }: ImConfig, userID: string) {
  const client = currentClient()
  if (listOwner !== userID) useChatStore().setList([])
  listOwner = userID
  try {
    await client?.login({ userID, userSig })
  } catch (error) {
    if (client !== currentClient()) return
    console.error('聊天登录失败', error)
    if ((error as ChatFailure).code === CODE.SIGNATURE_EXPIRED) await renewSession()
    return
  }
  if (!client || client !== currentClient()) return
  useRootStore().setTimLogin(true)
  announceLogin(userID)
}

let renewed = ''
/** The chat's signature has run out. The next session record brings a new one, and with it a new client. */
async function renewSession() {
  const store = useRootStore()
  const { userSig } = store.imConfig
  if (renewed === userSig) return
  renewed = userSig
  const answer = await getInfo(store.cid)
  if (answer && store.imConfig.userSig === userSig) store.setBase(answer.data)
}

/** Settles when the chat service has let the user go, or could not be reached. */
export const logoutIMChat = async () =>
  void (await currentClient()
    ?.logout()
    .catch(() => {}))

export const destroyChat = () => replaceClient()
export const reloadIMChat = destroyChat
