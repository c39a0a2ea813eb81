import { onScopeDispose } from 'vue'
import { useSignedIn } from '@/stores/signedIn'
import { CODE, type ChatClient, type ChatFailure, type EventHandler, type EventName } from './client/types'

/** The app has one chat client at a time. It is replaced when the session is loaded again. */
let client: ChatClient | undefined
let hasUser = false

export const currentClient = () => client

/** Current time in ms by the chat service's clock: the phone's may be wrong. Messages have their time in seconds. */
export const chatNow = () => client?.now() ?? Date.now()

/** A call of `chatClient` that waits for this user's login. Rejected if another user logs in. */
interface PendingCall {
  userCode?: string
  resolve: (client: ChatClient) => void
  reject: (failure: ChatFailure) => void
}
const pendingCalls = new Set<PendingCall>()
const loginTimeout = 15_000
const notConnected: ChatFailure = { code: CODE.NO_LINE, message: '聊天服务未连接，请稍后重试' }

/**
 * Returns the session's client. Waits up to 15 s for the login to begin. If offline, the client itself queues
 * requests, and shows messages as being sent.
 */
export const chatClient = () =>
  new Promise<ChatClient>((resolve, reject) => {
    if (client && hasUser) return resolve(client)
    const entry = { userCode: useSignedIn().user?.userCode, resolve, reject }
    pendingCalls.add(entry)
    setTimeout(() => pendingCalls.delete(entry) && reject(notConnected), loginTimeout)
  })

/**
 * Sends a request with the current client. If that is replaced before the response, repeats the request with the new
 * client. A message that is sent twice counts once.
 */
export async function askClient<Result>(question: (client: ChatClient) => Promise<Result>) {
  const user = useSignedIn().user?.userCode
  for (;;) {
    const usedClient = await chatClient()
    try {
      return await question(usedClient)
    } catch (failure) {
      const isReplaced = (failure as ChatFailure).code === CODE.CLOSED && client !== usedClient
      if (!isReplaced || useSignedIn().user?.userCode !== user) throw failure
    }
  }
}

export function setLoggedInUser(userCode: string) {
  hasUser = true
  for (const entry of pendingCalls) {
    if (entry.userCode === userCode) entry.resolve(client!)
    else entry.reject(notConnected)
  }
  pendingCalls.clear()
}

type Listener = { [Name in EventName]: [name: Name, handler: EventHandler<Name>] }[EventName]
const listeners = new Set<Listener>()

const addListener = (to: ChatClient, [name, handler]: Listener) =>
  to.on(name, handler as EventHandler<EventName>)

/** Listens until the calling component is unmounted, also after the client has been replaced. */
export function onChat<Name extends EventName>(name: Name, handler: EventHandler<Name>) {
  const entry = [name, handler] as unknown as Listener
  listeners.add(entry)
  client?.on(name, handler)
  onScopeDispose(() => {
    listeners.delete(entry)
    client?.off(name, handler)
  })
}

/** Destroys the former client first, so that each event is handled once. */
export function replaceClient(next?: ChatClient) {
  client?.destroy()
  client = next
  hasUser = false
  if (next) for (const listener of listeners) addListener(next, listener)
}
