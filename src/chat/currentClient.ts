import { onScopeDispose } from 'vue'
import { useSignedIn } from '@/stores/signedIn'
import { CODE, type ChatClient, type ChatFailure, type EventHandler, type EventName } from './client/types'

/** The app's one chat client. Each session record brings a new one. */
let client: ChatClient | undefined
let hasUser = false

export const currentClient = () => client

/** The time (milliseconds) to compare with that of messages, also on a phone whose clock is wrong. */
export const chatNow = () => client?.now() ?? Date.now()

/** Somebody who waits for the client of a user. When another user logs in, it is refused. */
interface Waiting {
  userCode?: string
  resolve: (client: ChatClient) => void
  reject: (failure: ChatFailure) => void
}
const waiting = new Set<Waiting>()
const patience = 15_000
const noLine: ChatFailure = { code: CODE.NO_LINE, message: '聊天服务未连接，请稍后重试' }

/**
 * The session's client, as soon as there is one. Gives up after 15 seconds. What it is asked without a line waits
 * there, and a message shows as on its way.
 */
export const chatClient = () =>
  new Promise<ChatClient>((resolve, reject) => {
    if (client && hasUser) return resolve(client)
    const entry = { userCode: useSignedIn().user?.userCode, resolve, reject }
    waiting.add(entry)
    setTimeout(() => waiting.delete(entry) && reject(noLine), patience)
  })

/**
 * Asks the session's client. A new session record brings a new one, also while the answer is under way:
 * then that one is asked again. The service takes a message once, even if two clients send it.
 */
export async function askClient<Result>(question: (client: ChatClient) => Promise<Result>) {
  const user = useSignedIn().user?.userCode
  for (;;) {
    const asked = await chatClient()
    try {
      return await question(asked)
    } catch (failure) {
      const isReplaced = (failure as ChatFailure).code === CODE.CLOSED && client !== asked
      if (!isReplaced || useSignedIn().user?.userCode !== user) throw failure
    }
  }
}

export function setLoggedInUser(userCode: string) {
  hasUser = true
  for (const entry of waiting) {
    if (entry.userCode === userCode) entry.resolve(client!)
    else entry.reject(noLine)
  }
  waiting.clear()
}

type Listeners = { [Name in EventName]: [name: Name, handler: EventHandler<Name>] }[EventName]
const listeners = new Set<Listeners>()

const join = (to: ChatClient, [name, handler]: Listeners) => to.on(name, handler as EventHandler<EventName>)

/** Hears of the chat as long as the calling component stands, also when a new client takes over. */
export function onChat<Name extends EventName>(name: Name, handler: EventHandler<Name>) {
  const entry = [name, handler] as unknown as Listeners
  listeners.add(entry)
  client?.on(name, handler)
  onScopeDispose(() => {
    listeners.delete(entry)
    client?.off(name, handler)
  })
}

/** Releases the former client first, so that each event is handled once. */
export function replaceClient(next?: ChatClient) {
  client?.destroy()
  client = next
  hasUser = false
  if (next) for (const listener of listeners) join(next, listener)
}
