// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { localGet, localSave } from '@/platform/storage'
import { useChatStore } from '@/stores/chat'
import { useSignedIn } from '@/stores/signedIn'
import { pinia } from '@/stores/pinia'
import { CODE, EVENT, TYPES } from './client/types'
import { refreshChatList } from './conversations'
import { sendToChat, ensureFriends, retryWhenConnected, sendNotice } from './sending'
import { startChat, destroyChat } from './session'

let line = Promise.resolve()
class FakeClient {
  readonly handlers: [name: string, handler: (event: object) => void][] = []
  destroyed = false
  conversations: object[] = []
  login = vi.fn(() => line)
  sendMessage = vi.fn(async (message: object) => ({
    code: 0,
    data: { message: { ...message, sequence: 1 } },
  }))
  relations: { userID: string; relation: string }[] = []

  on(name: string, handler: () => void) {
    this.handlers.push([name, handler])
  }
  emit(name: string, data?: unknown) {
    for (const [other, handler] of this.handlers)
      if (other === name && !this.destroyed) handler({ name, data })
  }
  registerPlugin() {}
  destroy() {
    this.destroyed = true
  }
  getConversationList = async () => ({ code: 0, data: { conversationList: this.conversations } })
  createCustomMessage = (message: object) => ({ ID: 'm1', type: TYPES.CUSTOM, ...message })
  checkFriend = vi.fn(async () => ({ code: 0, data: { successUserIDList: this.relations } }))

  /** Creates conversations with one unread message each. The first one is pinned. */
  createConversations(count: number) {
    this.conversations = Array.from({ length: count }, (_, index) => ({
      conversationID: `C2C${index}`,
      isPinned: !index,
      unreadCount: 1,
    }))
  }
}

const clients: FakeClient[] = []
vi.mock('./client', () => ({
  chatService: {
    create() {
      clients.unshift(new FakeClient())
      return clients[0]
    },
  },
}))

let requests: [path: string, body: unknown][] = []
vi.stubGlobal(
  'fetch',
  vi.fn(async (url: string, { body }: RequestInit) => {
    requests.push([new URL(url).pathname.replace('/api', ''), JSON.parse(String(body ?? 'null'))])
    return new Response(
      '{"code":1000,"data":{"user":{"userCode":"CG-1"},"imConfig":{"sdkAppid":"a","userSig":"new"}}}',
    )
  }),
)

createApp({}).use(pinia)
const signedIn = useSignedIn()
const chat = useChatStore()
const account = { sdkAppid: 'a', userSig: 's' }

async function signIn() {
  await startChat(account)
  clients[0].emit(EVENT.SDK_READY)
}

/** Returns the lengths of all lists that the store gets from now on. */
function watchList() {
  const lengths: number[] = []
  chat.$onAction(({ name, args }) => void (name === 'setList' && lengths.push((args[0] as object[]).length)))
  return lengths
}

beforeEach(() => {
  vi.useFakeTimers()
  requests = []
  line = Promise.resolve()
  signedIn.setBase({ user: { userCode: 'CG-1' }, imConfig: account } as never)
})
afterEach(() => {
  destroyChat()
  signedIn.clearBase()
  vi.useRealTimers()
})

it.each([
  [0, [0, 0]],
  [20, [20, 20]],
  [21, [20, 21]],
  [45, [20, 30, 40, 45]],
])('stores %d conversations in batches', async (count, batches) => {
  await signIn()
  clients[0].createConversations(count)
  const lengths = watchList()
  clients[0].emit(EVENT.CONVERSATION_LIST_UPDATED)
  await vi.advanceTimersByTimeAsync(0)
  expect(lengths).toEqual(batches.slice(0, 1))
  expect(chat.unreadMessages).toBe(count)
  await vi.advanceTimersByTimeAsync(1000)
  expect(lengths).toEqual(batches)
})

it('offers to pin or unpin each conversation, and to delete it', async () => {
  await signIn()
  clients[0].createConversations(2)
  await refreshChatList()
  expect(chat.conversationList.map(({ options }) => options.map(({ name }) => name))).toEqual([
    ['取消置顶', '删除'],
    ['置顶', '删除'],
  ])
})

it('removes notices of messages that were recalled while the app was closed', async () => {
  const about = (message: string) => ({ conversationType: 'C2C', to: 'CG-1', from: message, message })
  localSave('standingNotices', { 'C2C kept': about('kept'), 'C2C recalled': about('recalled') })
  await signIn()
  clients[0].conversations = [
    { lastMessage: { ID: 'recalled', isRevoked: true } },
    { lastMessage: { ID: 'kept', isRevoked: false } },
  ]
  await refreshChatList()
  expect(localGet('standingNotices')).toEqual({ 'C2C kept': about('kept') })
})

it('stops refreshing in batches when there is a newer list', async () => {
  await signIn()
  clients[0].createConversations(100)
  clients[0].emit(EVENT.CONVERSATION_LIST_UPDATED)
  await vi.advanceTimersByTimeAsync(60)
  chat.setList([])
  await vi.advanceTimersByTimeAsync(1000)
  expect(chat.conversationList).toEqual([])

  clients[0].emit(EVENT.CONVERSATION_LIST_UPDATED)
  await vi.advanceTimersByTimeAsync(60)
  clients[0].createConversations(7)
  await refreshChatList()
  await vi.advanceTimersByTimeAsync(1000)
  expect(chat.conversationList).toHaveLength(7)
})

it('hides no conversation while the list is refreshed, even if a new one takes a place', async () => {
  await signIn()
  clients[0].createConversations(60)
  await refreshChatList()
  const lengths = watchList()
  clients[0].createConversations(61)
  clients[0].emit(EVENT.CONVERSATION_LIST_UPDATED)
  await vi.advanceTimersByTimeAsync(1000)
  expect(Math.min(...lengths)).toBe(61)
})

it('handles each event once after the client was replaced', async () => {
  await signIn()
  await signIn()
  expect(clients[1].destroyed).toBe(true)
  const read = vi.spyOn(clients[0], 'getConversationList')
  clients[0].emit(EVENT.CONVERSATION_LIST_UPDATED)
  expect(read).toHaveBeenCalledOnce()
})

it('waits for the login, then sends the message, a server copy and a push notice', async () => {
  const message = {
    ID: 'm1',
    type: TYPES.TEXT,
    payload: { text: '你好' },
    conversationType: 'C2C',
    to: 'CG-2',
  }
  const sent = sendToChat(message as never)
  await vi.advanceTimersByTimeAsync(5000)
  await signIn()
  expect(await sent).toMatchObject({ data: { message: { ID: 'm1', sequence: 1 } } })
  await vi.advanceTimersByTimeAsync(0)
  expect(requests.map(([path]) => path)).toEqual(['/imCallback/v1/syncIMInfo', '/jPush/sendToAliasList'])
})

it('lets the client queue messages while it is offline', async () => {
  line = new Promise(() => {})
  void signIn()
  void sendToChat({} as never)
  await vi.advanceTimersByTimeAsync(0)
  expect(clients[0].sendMessage).toHaveBeenCalledOnce()
})

it('sends a message with the new client if the old one is replaced', async () => {
  await signIn()
  let isReplaced: (failure: object) => void = () => {}
  clients[0].sendMessage.mockReturnValue(new Promise((_, reject) => (isReplaced = reject)))
  const message = { ID: 'm1', type: TYPES.TEXT, payload: { text: '你好' }, to: 'CG-2' }
  const sent = sendToChat(message as never)
  await vi.advanceTimersByTimeAsync(0)
  const [former] = clients
  const next = signIn()
  expect(former.destroyed).toBe(true)
  isReplaced({ code: CODE.CLOSED })
  await next
  expect(await sent).toMatchObject({ data: { message: { ID: 'm1', sequence: 1 } } })
})

it('rejects a message without a login, and never sends it as another user', async () => {
  const failed = [sendToChat({} as never), sendToChat({} as never)].map(sent =>
    sent.catch(error => error.code),
  )
  await vi.advanceTimersByTimeAsync(15_000)
  expect(await Promise.all(failed)).toEqual([CODE.NO_LINE, CODE.NO_LINE])

  const foreign = sendToChat({} as never).catch(error => error.code)
  void retryWhenConnected(() => sendToChat({} as never))
  signedIn.setBase({ user: { userCode: 'CG-2' }, imConfig: account } as never)
  await signIn()
  expect(await foreign).toBe(CODE.NO_LINE)
  await vi.advanceTimersByTimeAsync(15_000)
  expect(clients[0].sendMessage).not.toHaveBeenCalled()
})

it('reports a refused business notice, without a server copy or a push notice', async () => {
  await signIn()
  clients[0].sendMessage.mockRejectedValue({ code: CODE.UNKNOWN_RECEIVER, message: '' })
  const onFailure = vi.fn()
  sendNotice('CG-9', 'C2C', { data: '{}', description: 'approval', extension: '' }, undefined, onFailure)
  await vi.advanceTimersByTimeAsync(0)
  expect(onFailure).toHaveBeenCalledWith({ code: CODE.UNKNOWN_RECEIVER, message: '' })
  expect(requests).toEqual([])
})

it('creates missing friendships', async () => {
  await signIn()
  clients[0].relations = [
    { userID: 'CG-2', relation: TYPES.SNS_TYPE_BOTH_WAY },
    { userID: 'CG-3', relation: TYPES.NOT_FRIENDS },
  ]
  await ensureFriends(['CG-2', '', 'CG-3'])
  expect(clients[0].checkFriend).toHaveBeenCalledWith({
    userIDList: ['CG-2', 'CG-3'],
    type: TYPES.SNS_CHECK_TYPE_BOTH,
  })
  expect(requests).toEqual([['/config/v1/addUserFriend', ['CG-3']]])
})

it('does not treat errors in a callback as a refusal', async () => {
  await signIn()
  const onFailure = vi.fn()
  const failed = new Promise(resolve => process.once('unhandledRejection', resolve))
  const onSuccess = () => {
    throw new Error('the feature')
  }
  sendNotice('CG-2', 'C2C', { data: '{}', description: 'approval', extension: '' }, onSuccess, onFailure)
  await failed
  expect(onFailure).not.toHaveBeenCalled()
})

it.each([EVENT.SIGNATURE_EXPIRED, EVENT.KICKED_OUT])(
  'loads the session again once after "%s"',
  async event => {
    signedIn.setBase({ user: { userCode: 'CG-1' }, imConfig: { ...account, userSig: event } } as never)
    await signIn()
    clients[0].emit(event)
    clients[0].emit(event)
    await vi.advanceTimersByTimeAsync(0)
    expect(requests.map(([path]) => path)).toEqual(['/getInfo'])
    expect(signedIn.imConfig.userSig).toBe('new')
  },
)

it('tries again if the session could not be loaded', async () => {
  signedIn.setBase({ user: { userCode: 'CG-1' }, imConfig: { ...account, userSig: 'older' } } as never)
  await signIn()
  vi.mocked(fetch).mockRejectedValueOnce(new TypeError('no line'))
  clients[0].login.mockRejectedValue({ code: CODE.SIGNATURE_EXPIRED })
  clients[0].emit(EVENT.SIGNATURE_EXPIRED)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(signedIn.imConfig.userSig).toBe('new')
})
