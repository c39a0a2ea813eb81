import { trackRequest } from '@/api/idempotency'
import { emitAppEvent } from '@/app/events'
import { randomId } from '@/platform/randomId'
import { serverConfig } from '@/platform/settings'
import { throttle } from '@/app/timing'
import { ReconnectingSocket, standardTiming, type Timing } from '@/platform/reconnectingSocket'
import { withoutIncomplete } from './repairMessages'
import { ConversationList, readConversation } from './conversationList'
import { completeAddress, newMessage, readMessage, wirePayload } from './messages'
import {
  maxContentLength,
  type MissedEvents,
  type WireConversation,
  type WireEvent,
  type WireMessage,
} from './protocol'
import { ActiveSignals } from './signals'
import { deleteUnsentFile, hasLocalFile, storeUnsentFile, unsentFile, withAddress } from './unsentFiles'
import {
  CODE,
  EVENT,
  TYPES,
  type Answer,
  type ChatClient,
  type ChatFailure,
  type ChatMessage,
  type ChatPlugins,
  type EventData,
  type EventHandler,
  type EventName,
  type Friend,
  type FriendApplications,
  type Group,
  type GroupMember,
  type MessageElement,
  type NewSignal,
  type Signal,
  type UserProfile,
} from './types'

/** A request without a response yet. */
interface Request {
  /** Only for requests that send a message: its `ID`. */
  ID?: string
  name: string
  data: unknown
  /** The service may have received the request. */
  isSent: boolean
  /** Handles the response before any later events. */
  accept: (data: never) => void
  refuse: (failure: ChatFailure) => void
}

interface Accepted {
  message: WireMessage
  conversation?: WireConversation
}

const notConnected: ChatFailure = { code: CODE.NO_LINE, message: '网络异常，请检查网络后重试' }
const closed: ChatFailure = { code: CODE.CLOSED, message: '聊天已退出登录' }
const tooLong: ChatFailure = { code: CODE.TOO_LONG, message: '内容过长，无法发送' }
const ok = <Data>(data: Data): Answer<Data> => ({ code: 0, data })

/** How many bytes of missed messages a new connection requests first. Doubled while the responses are fast. */
const firstCatchUpSize = 32 * 1024

/** Minimum time between two events for changes of the conversation list, in ms. */
const listUpdateInterval = 100

/** Identifies this phone to the service until the app is closed, also after the client was replaced. */
const deviceId = randomId()

export class CompanyChat implements ChatClient {
  private me = ''
  private userSig = ''
  private socket?: ReconnectingSocket<WireEvent>
  /** Whether the client has logged in and loaded what it missed. Only then are requests sent. */
  private isOpen = false
  private isReady = false
  private pendingLogin?: { resolve: (answer: Answer) => void; reject: (failure: ChatFailure) => void }

  private readonly handlers = new Map<EventName, Set<EventHandler<EventName>>>()
  private readonly requests = new Set<Request>()
  /** Messages that are being sent, by their `ID`. */
  private readonly sending = new Map<string, Promise<ChatMessage>>()
  private readonly conversations = new ConversationList(conversationID =>
    this.emit(EVENT.CONVERSATION_READ, conversationID),
  )
  private plugins: ChatPlugins = {}

  /** The service's version number for the latest change that this phone has. */
  private version = 0
  /** Version of the conversation list. Lower than `version` until all missed changes have been loaded. */
  private listVersion = 0
  /** Difference between the service's clock and the phone's, in ms. */
  private clockOffset = 0

  /** The `ID`s of messages created by this client begin with this, unlike those from the user's other devices. */
  private readonly idPrefix = randomId()
  private messageCount = 0

  readonly device
  private readonly signals

  private readonly address
  private readonly timing
  private readonly requestTimeout

  constructor({
    address = `${serverConfig.apiBaseUrl}/chat`,
    timing = {} as Partial<Timing>,
    /** How long requests wait for a response, in ms. */
    requestTimeout = 15_000,
    device = deviceId,
  } = {}) {
    this.device = device
    this.signals = new ActiveSignals(device, this.now, {
      onReceived: signal => this.emit(EVENT.SIGNAL_RECEIVED, signal),
      onEnded: signal => this.emit(EVENT.SIGNAL_ENDED, signal),
    })
    this.address = address
    this.timing = { ...standardTiming, ...timing }
    this.requestTimeout = requestTimeout
  }

  // ---- Session

  registerPlugin(plugins: ChatPlugins) {
    this.plugins = { ...this.plugins, ...plugins }
  }

  login({ userID, userSig }: { userID: string; userSig: string }) {
    if (this.me && this.me !== userID) this.endSession()
    this.pendingLogin?.reject(closed)
    this.me = userID
    this.userSig = userSig
    return new Promise<Answer>((resolve, reject) => {
      this.pendingLogin = { resolve, reject }
      this.socket?.close()
      this.socket = new ReconnectingSocket(this.address, this.timing, {
        onOpen: () => this.authenticate(),
        onEvent: event => this.receive(event),
        onVersion: version => (this.version = this.listVersion = version),
        onState: state => {
          if (state !== 'connected') this.isOpen = false
          this.emit(EVENT.NET_STATE_CHANGE, { state })
        },
      })
      this.socket.open()
    })
  }

  now = () => Date.now() + this.clockOffset

  private authenticate() {
    const socket = this.socket!
    const account = { userID: this.me, userSig: this.userSig, device: this.device }
    socket.request('login', account, ({ code, message = '', data }) => {
      if (code) return this.handleLoginError({ code, message })
      this.clockOffset = (data as { now: number }).now - Date.now()
      this.pendingLogin?.resolve(ok(null))
      this.pendingLogin = undefined
      this.catchUp()
    })
  }

  /** Handles a refused login. The client only tries again when `login` is called. */
  private handleLoginError(failure: ChatFailure) {
    this.socket?.close()
    const isExpired = failure.code === CODE.SIGNATURE_EXPIRED
    if (!isExpired && !this.pendingLogin) for (const request of [...this.requests]) request.refuse(failure)
    if (this.pendingLogin) this.pendingLogin.reject(failure)
    else if (isExpired) this.emit(EVENT.SIGNATURE_EXPIRED, undefined)
    else this.emit(EVENT.KICKED_OUT, { message: failure.message })
    this.pendingLogin = undefined
  }

  /** Loads what this phone has missed, page by page. */
  private catchUp(maxBytes = firstCatchUpSize) {
    const socket = this.socket!
    const question = { since: this.version, listSince: this.listVersion, room: maxBytes }
    const startedAt = performance.now()
    socket.request('catchUp', question, ({ code, message = '', data }) => {
      if (code) {
        this.emit(EVENT.ERROR, { code, message })
        return socket.retry()
      }
      const isQuick = performance.now() - startedAt < this.timing.pingInterval / 5
      const missed = data as MissedEvents
      if (missed.reset) this.reset()
      this.version = missed.version
      this.receiveMessages(missed.messages)
      this.receiveChanges(missed.changed)
      this.receiveRead(missed.read)
      if (missed.deleted.length) this.emit(EVENT.MESSAGE_DELETED, missed.deleted)
      if (missed.more) return this.catchUp(isQuick ? 2 * maxBytes : maxBytes)
      missed.removed.forEach(this.conversations.remove)
      this.isOpen = true
      socket.markConnected()
      for (const request of this.requests) this.send(request)
      this.reportReady(missed.applications!)
      this.signals.replaceAll(missed.signals ?? [])
    })
  }

  /** The service has been reset or restored, so what this phone knows is no longer valid. */
  private reset() {
    this.conversations.clear()
    this.emit(EVENT.SDK_RELOAD, undefined)
  }

  private reportReady(applications: FriendApplications) {
    const isFirst = !this.isReady
    this.isReady = true
    if (isFirst) this.emit(EVENT.SDK_READY, undefined)
    else this.emit(EVENT.FRIEND_LIST_UPDATED, undefined)
    this.reportList()
    this.emit(EVENT.FRIEND_APPLICATION_LIST_UPDATED, readApplications(applications))
  }

  async logout() {
    this.endSession()
    return ok(null)
  }

  private endSession() {
    const wasReady = this.isReady
    this.socket?.close()
    this.socket = undefined
    this.isOpen = this.isReady = false
    this.me = this.userSig = ''
    this.version = this.listVersion = 0
    this.conversations.clear()
    this.signals.clear()
    this.pendingLogin?.reject(closed)
    this.pendingLogin = undefined
    for (const request of [...this.requests]) request.refuse(closed)
    if (wasReady) this.emit(EVENT.SDK_NOT_READY, undefined)
  }

  destroy() {
    this.handlers.clear()
    this.endSession()
  }

  on<Name extends EventName>(name: Name, handler: EventHandler<Name>) {
    const handlers = this.handlers.get(name) ?? new Set()
    this.handlers.set(name, handlers.add(handler as EventHandler<EventName>))
  }

  off<Name extends EventName>(name: Name, handler: EventHandler<Name>) {
    this.handlers.get(name)?.delete(handler as EventHandler<EventName>)
  }

  private emit<Name extends EventName>(name: Name, data: EventData[Name]) {
    for (const handler of [...(this.handlers.get(name) ?? [])])
      try {
        handler({ name, data })
      } catch (error) {
        console.error(name, error)
      }
  }

  // ---- Events of the service

  private receive(event: WireEvent) {
    switch (event.event) {
      case 'message':
        this.conversations.put(event.conversation, event.message)
        this.receiveMessages([event.message])
        return this.reportList()
      case 'changed':
        this.receiveChanges(event.messages)
        return this.reportList()
      case 'read':
        return this.receiveRead(event.messages)
      case 'deleted':
        return this.emit(EVENT.MESSAGE_DELETED, event.IDs)
      case 'conversations':
        event.list.forEach(conversation => this.conversations.put(conversation))
        return this.reportList()
      case 'conversationRemoved':
        this.conversations.remove(event.conversationID)
        return this.reportList()
      case 'signal':
        return this.signals.handle(event.signal)
      case 'work':
        return emitAppEvent('work')
      case 'friends':
        return this.emit(EVENT.FRIEND_LIST_UPDATED, undefined)
      case 'applications':
        return this.emit(EVENT.FRIEND_APPLICATION_LIST_UPDATED, readApplications(event.applications))
    }
  }

  /**
   * If the response to a sent message was lost, the event for this message replaces the response. Messages from this
   * client aren't reported as new.
   */
  private receiveMessages(messages: WireMessage[]) {
    const isOwn = ({ ID }: WireMessage) => ID.startsWith(this.idPrefix) || this.sending.has(ID)
    const complete = withoutIncomplete(messages)
    for (const message of complete.filter(isOwn))
      for (const request of this.requests) if (request.ID === message.ID) request.accept({ message } as never)
    const others = complete.filter(message => !isOwn(message))
    if (others.length) this.emit(EVENT.MESSAGE_RECEIVED, others.map(this.toUserView))
  }

  private receiveChanges(all: WireMessage[]) {
    const changed = withoutIncomplete(all)
    const messages = changed.map(this.toUserView)
    messages.forEach((message, index) =>
      this.conversations.updateLastMessage(changed[index], message.conversationID),
    )
    const recalled = messages.filter(message => message.isRevoked)
    const modified = messages.filter(message => !message.isRevoked)
    if (recalled.length) this.emit(EVENT.MESSAGE_RECALLED, recalled)
    if (modified.length) this.emit(EVENT.MESSAGE_MODIFIED, modified)
  }

  private receiveRead(messages: WireMessage[]) {
    if (messages.length) this.emit(EVENT.MESSAGE_READ, withoutIncomplete(messages).map(this.toUserView))
  }

  private readonly toUserView = (message: WireMessage) => readMessage(message, this.me)

  private reportList() {
    if (this.isReady) this.reportListSoon()
  }

  private readonly reportListSoon = throttle(() => {
    if (this.isReady) this.emit(EVENT.CONVERSATION_LIST_UPDATED, undefined)
  }, listUpdateInterval)

  // ---- Requests

  /**
   * Sends a request, now or when the client is online. Repeats it after reconnecting, in case it was lost. Rejects
   * after 15 to 30 s without a response, but not for sent messages, which may have arrived, nor if `lasting` is set.
   */
  private request<Data>(
    name: string,
    data?: unknown,
    { ID, lasting, receive }: { ID?: string; lasting?: boolean; receive?: (data: Data) => void } = {},
  ): Promise<Answer<Data>> {
    if (!this.me) return Promise.reject(closed)
    // Copies the data, since the caller may change it before it is sent.
    const content = JSON.stringify(data ?? null)
    if (content.length > maxContentLength) return Promise.reject(tooLong)
    return new Promise((resolve, reject) => {
      const request: Request = {
        ID,
        name,
        data: JSON.parse(content),
        isSent: false,
        accept: (answer: Data) => {
          if (!forget()) return
          receive?.(answer)
          resolve(ok(answer))
        },
        refuse: failure => {
          if (forget()) reject(failure)
        },
      }
      const forget = () => {
        clearTimeout(timer)
        return this.requests.delete(request)
      }
      const giveUp = (wasOpen: boolean) => {
        if (lasting || (ID && request.isSent)) return
        // The connection is back, so the response may be on its way.
        if (this.isOpen && !wasOpen) timer = setTimeout(giveUp, this.requestTimeout, true)
        else request.refuse(notConnected)
      }
      let timer = setTimeout(giveUp, this.requestTimeout, this.isOpen)
      this.requests.add(request)
      if (this.isOpen) this.send(request)
    })
  }

  private send(request: Request) {
    request.isSent = true
    this.socket!.request(request.name, request.data, ({ code, message = '', data }) =>
      code ? request.refuse({ code, message }) : request.accept(data as never),
    )
  }

  private async perform(name: string, data?: unknown): Promise<Answer> {
    await this.request(name, data)
    return ok(null)
  }

  // ---- Conversations

  async getConversationList() {
    return ok({ conversationList: this.conversations.sorted() })
  }

  async getConversation(conversationID: string) {
    const { data } = await this.request<WireConversation>('conversation', { conversationID })
    return ok({ conversation: readConversation(data) })
  }

  pinConversation = (conversationID: string, isPinned: boolean) =>
    this.perform('pin', { conversationID, isPinned })

  deleteConversation = (conversationID: string) =>
    this.perform('hide', { conversationID, upTo: this.conversations.get(conversationID)?.order })

  /**
   * Marks messages as read, up to the newest one that this phone knows. If offline, the service is told later, but
   * only about conversations in the list: for others, this rejects after 15 s.
   */
  async markRead(conversationID: string) {
    this.emit(EVENT.CONVERSATION_READ, conversationID)
    const conversation = this.conversations.get(conversationID)
    if (conversation && !conversation.unreadCount && !conversation.groupAtInfoList.length) return ok(null)
    const restore = this.conversations.markRead(conversationID)
    this.reportList()
    try {
      await this.request(
        'markRead',
        { conversationID, upTo: conversation?.order },
        { lasting: !!conversation },
      )
    } catch (error) {
      // Otherwise the next call would do nothing.
      restore()
      this.reportList()
      throw error
    }
    return ok(null)
  }

  // ---- Messages

  async getMessageList({
    conversationID,
    nextReqMessageID = '',
    count,
  }: Parameters<ChatClient['getMessageList']>[0]) {
    const { data } = await this.request<{
      messageList: WireMessage[]
      nextReqMessageID: string
      reachedStart: boolean
    }>('history', { conversationID, before: nextReqMessageID, count })
    return ok({ ...data, messageList: withoutIncomplete(data.messageList).map(this.toUserView) })
  }

  private sender = () => ({
    ID: `${this.idPrefix}-${++this.messageCount}`,
    from: this.me,
    time: Math.floor(this.now() / 1000),
  })

  createTextMessage: ChatClient['createTextMessage'] = message =>
    newMessage(this.sender(), message, { type: TYPES.TEXT, payload: { ...message.payload } })

  createMentionMessage: ChatClient['createMentionMessage'] = this.createTextMessage

  createCustomMessage: ChatClient['createCustomMessage'] = ({ file, ...message }) => {
    const sender = this.sender()
    if (file) storeUnsentFile(sender.ID, file)
    return newMessage(sender, message, { type: TYPES.CUSTOM, payload: { ...message.payload } })
  }

  createAudioMessage: ChatClient['createAudioMessage'] = message => {
    const recording = message.payload.file
    const sender = this.sender()
    // Lets the user play the recording before it is sent.
    const url = URL.createObjectURL(recording.file)
    storeUnsentFile(sender.ID, { file: recording.file, url })
    return newMessage(sender, message, {
      type: TYPES.SOUND,
      payload: {
        url,
        remoteAudioUrl: '',
        uuid: randomId(),
        size: recording.file.size,
        second: Math.max(1, Math.round(recording.duration / 1000)),
      },
    })
  }

  createForwardMessage: ChatClient['createForwardMessage'] = message => {
    const { type, payload } = message.payload
    const content = JSON.parse(JSON.stringify(payload))
    // The mentioned people may not be in the other conversation.
    delete content.atUserList
    return newMessage(this.sender(), message, { type, payload: content } as MessageElement)
  }

  createMergedMessage: ChatClient['createMergedMessage'] = message => {
    const messageList = message.payload.messageList.map(({ ID, nick, avatar, time, type, payload }) => ({
      ID,
      nick,
      avatar,
      time,
      messageBody: [{ type, payload } as MessageElement],
    }))
    return newMessage(this.sender(), message, {
      type: TYPES.MERGED,
      payload: { ...message.payload, messageList },
    })
  }

  /** Calls with the same message share one request, as after a double tap. */
  async sendMessage<Message extends ChatMessage>(message: Message) {
    const { ID } = message
    const result = this.sending.get(ID) ?? this.deliver(message).finally(() => this.sending.delete(ID))
    this.sending.set(ID, result)
    return ok({ message: { ...(await result) } as Message })
  }

  private async deliver(message: ChatMessage) {
    message.status = 'sending'
    this.emit(EVENT.MESSAGE_SENDING, [{ ...message }])
    try {
      await this.uploadFile(message)
      const { ID, from, to, conversationType, type, random, priority, needReadReceipt, cloudCustomData } =
        message
      if (from && from !== this.me) throw closed
      const payload = wirePayload(message)
      await this.request<Accepted>(
        'send',
        { ID, to, conversationType, type, payload, random, priority, needReadReceipt, cloudCustomData },
        { ID, receive: accepted => this.handleSent(message, accepted) },
      )
      return message
    } catch (failure) {
      message.status = 'fail'
      this.emit(EVENT.MESSAGE_FAILED, [{ ...message }])
      throw failure
    }
  }

  private handleSent(message: ChatMessage, accepted: Accepted) {
    deleteUnsentFile(message.ID)
    Object.assign(message, this.toUserView(accepted.message))
    const { conversation } = accepted
    if (conversation) this.conversations.put(conversation, conversation.lastMessage ?? accepted.message)
    this.emit(EVENT.MESSAGE_SENT, [{ ...message }])
    this.reportList()
  }

  private async uploadFile(message: ChatMessage) {
    const unsent = unsentFile(message.ID)
    if (!hasLocalFile(message)) return
    const { uploadFile } = this.plugins
    if (!unsent || !uploadFile)
      throw { code: CODE.WRONG_REQUEST, message: '文件已不存在' } satisfies ChatFailure
    await unsent.after
    // Waits for a connection.
    await this.request('ping')
    const address = await uploadFile(unsent.file, message).catch((error: Error) => {
      console.error('file', error)
      throw { code: CODE.NO_FILE, message: error.message || '上传失败' } satisfies ChatFailure
    })
    Object.assign(message, withAddress(message, address))
    if (message.type === TYPES.SOUND) message.payload.remoteAudioUrl = address
  }

  async recallMessage({ ID }: ChatMessage) {
    const { data } = await this.request<{ message: WireMessage }>('recall', { ID })
    return ok({ message: this.toUserView(data.message) })
  }

  deleteMessages = (messages: ChatMessage[]) =>
    this.perform('deleteMessages', { IDs: messages.map(message => message.ID) })

  async modifyMessage({ ID, payload }: ChatMessage) {
    const { data } = await this.request<{ message: WireMessage }>('modify', { ID, payload })
    return ok({ message: this.toUserView(data.message) })
  }

  async changeData({ ID }: Pick<ChatMessage, 'ID'>, fields: Record<string, unknown>) {
    const { data } = await this.request<{ message: WireMessage }>('changeData', { ID, fields })
    return ok({ message: this.toUserView(data.message) as ChatMessage<'TIMCustomElem'> })
  }

  // ---- Signals

  /** The id is created here, so that a repeated request doesn't send a second signal. */
  sendSignal = <Data>(signal: NewSignal<Data>) =>
    this.request<Signal<Data>>('signal', { ID: randomId(), ...signal }, { receive: this.signals.handle })

  activeSignals = () => this.signals.received()

  endSignal = (ID: string, data: unknown = null) =>
    this.request<Signal>('endSignal', { ID, data }, { receive: this.signals.handle })

  // ---- People

  async getUserProfiles(userIDList: string[]) {
    const { data } = await this.request<UserProfile[]>('profiles', { userIDList })
    return ok(data.map(readProfile))
  }

  async getFriendList() {
    const { data } = await this.request<Friend[]>('friends')
    return ok(data.map(readFriend))
  }

  async getFriendProfiles(userIDList: string[]) {
    const { data } = await this.request<Friend[]>('friends', { userIDList })
    return ok(data.map(readFriend))
  }

  updateFriend: ChatClient['updateFriend'] = friend => this.perform('updateFriend', friend)
  addFriend: ChatClient['addFriend'] = application => this.perform('addFriend', application)
  deleteFriends = (userIDList: string[]) => this.perform('deleteFriends', { userIDList })
  checkFriend: ChatClient['checkFriend'] = ({ userIDList }) => this.request('checkFriend', { userIDList })

  async getFriendApplicationList() {
    const { data } = await this.request<FriendApplications>('applications')
    return ok(readApplications(data))
  }

  markFriendApplicationsRead = () => this.perform('markApplicationsRead')
  acceptFriendApplication: ChatClient['acceptFriendApplication'] = application =>
    this.perform('acceptApplication', application)
  refuseFriendApplication: ChatClient['refuseFriendApplication'] = application =>
    this.perform('refuseApplication', application)

  getFriendGroupList: ChatClient['getFriendGroupList'] = () => this.request('friendGroups')
  createFriendGroup: ChatClient['createFriendGroup'] = group => this.perform('createFriendGroup', group)
  renameFriendGroup: ChatClient['renameFriendGroup'] = names => this.perform('renameFriendGroup', names)
  deleteFriendGroup: ChatClient['deleteFriendGroup'] = group => this.perform('deleteFriendGroup', group)
  addToFriendGroup: ChatClient['addToFriendGroup'] = group => this.perform('addToFriendGroup', group)
  removeFromFriendGroup: ChatClient['removeFromFriendGroup'] = group =>
    this.perform('removeFromFriendGroup', group)

  getBlacklist: ChatClient['getBlacklist'] = () => this.request('blacklist')
  addToBlacklist = (userIDList: string[]) => this.perform('block', { userIDList })
  removeFromBlacklist = (userIDList: string[]) => this.perform('unblock', { userIDList })

  // ---- Groups

  getGroupList: ChatClient['getGroupList'] = () => this.request('groups')
  getGroup = (groupID: string) => this.request<{ group: Group }>('group', { groupID })

  /** Repeated requests create only one group, also if the user tries again after a lost response. */
  createGroup: ChatClient['createGroup'] = async ({ groupID, ...group }) => {
    const content = JSON.stringify(group)
    // Each group is an area of its own, so that a retry is recognized even after another group was created.
    const { key, begin, end } = trackRequest(`${this.me} ${content}`, 'createGroup', content)
    begin()
    try {
      const answer = await this.request<{ group: Group }>('createGroup', {
        groupID: groupID || key,
        ...group,
      })
      end(true)
      return answer
    } catch (error) {
      end(![notConnected.code, closed.code].includes((error as ChatFailure).code))
      throw error
    }
  }

  updateGroup: ChatClient['updateGroup'] = group => this.request('updateGroup', group)

  async getGroupMemberList(list: Parameters<ChatClient['getGroupMemberList']>[0]) {
    const { data } = await this.request<{ memberList: GroupMember[] }>('groupMembers', list)
    return ok({ memberList: data.memberList.map(readProfile) })
  }

  addGroupMember: ChatClient['addGroupMember'] = members => this.request('addGroupMember', members)
  removeGroupMembers: ChatClient['removeGroupMembers'] = members =>
    this.perform('removeGroupMembers', members)
  setNameCard: ChatClient['setNameCard'] = card => this.perform('setNameCard', card)
  changeGroupOwner: ChatClient['changeGroupOwner'] = owner => this.request('changeGroupOwner', owner)
  quitGroup = (groupID: string) => this.perform('quitGroup', { groupID })
  dissolveGroup = (groupID: string) => this.perform('dissolveGroup', { groupID })
  setRemindType: ChatClient['setRemindType'] = remind => this.request('setRemindType', remind)
}

const readProfile = <Profile extends { avatar: string }>(profile: Profile) => ({
  ...profile,
  avatar: completeAddress(profile.avatar),
})

const readFriend = (friend: Friend): Friend => ({ ...friend, profile: readProfile(friend.profile) })

const readApplications = (applications: FriendApplications): FriendApplications => ({
  ...applications,
  friendApplicationList: applications.friendApplicationList.map(readProfile),
})
