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
import { StandingSignals } from './signals'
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

/** Something asked of the service, until it has answered. */
interface Request {
  /** The message that it sends. */
  ID?: string
  name: string
  data: unknown
  /** It may have reached the service. */
  left: boolean
  /** Handles the answer before anything that the service told after it. */
  accept: (data: never) => void
  refuse: (failure: ChatFailure) => void
}

interface Accepted {
  message: WireMessage
  conversation?: WireConversation
}

const noLine: ChatFailure = { code: CODE.NO_LINE, message: '网络异常，请检查网络后重试' }
const closed: ChatFailure = { code: CODE.CLOSED, message: '聊天已退出登录' }
const tooLong: ChatFailure = { code: CODE.TOO_LONG, message: '内容过长，无法发送' }
const ok = <Data>(data: Data): Answer<Data> => ({ code: 0, data })

/** Bytes of missed messages that a new connection is asked for at first. More follow at once while they come quickly. */
const firstPortion = 32 * 1024

/** Between two reports of a changed conversation list, however fast messages come. */
const listPause = 100

/** The app's name on every connection until it ends, whichever client it has by then. */
const thisDevice = randomId()

/** Talks to the company's own chat service. */
export class CompanyChat implements ChatClient {
  private me = ''
  private userSig = ''
  private line?: ReconnectingSocket<WireEvent>
  /** Logged in and caught up: requests can go out. */
  private isOpen = false
  private isReady = false
  private settleLogin?: { resolve: (answer: Answer) => void; reject: (failure: ChatFailure) => void }

  private readonly handlers = new Map<EventName, Set<EventHandler<EventName>>>()
  private readonly requests = new Set<Request>()
  /** Messages on their way, by their `ID`. */
  private readonly sending = new Map<string, Promise<ChatMessage>>()
  private readonly conversations = new ConversationList(conversationID =>
    this.emit(EVENT.CONVERSATION_READ, conversationID),
  )
  private plugins: ChatPlugins = {}

  /** The service's version up to which this phone has all messages. */
  private version = 0
  /** The version of its list of conversations, which is renewed only at the end of a catch-up. */
  private listVersion = 0
  /** Milliseconds by which the service's clock is ahead of the phone's. */
  private ahead = 0

  /** The `ID` of every message made here begins with it. That tells them from messages of other devices. */
  private readonly origin = randomId()
  private made = 0

  readonly device
  private readonly signals

  private readonly address
  private readonly timing
  private readonly patience

  constructor({
    address = `${serverConfig.apiBaseUrl}/chat`,
    timing = {} as Partial<Timing>,
    /** How long a request waits for a line. */
    patience = 15_000,
    device = thisDevice,
  } = {}) {
    this.device = device
    this.signals = new StandingSignals(device, this.now, {
      onReceived: signal => this.emit(EVENT.SIGNAL_RECEIVED, signal),
      onEnded: signal => this.emit(EVENT.SIGNAL_ENDED, signal),
    })
    this.address = address
    this.timing = { ...standardTiming, ...timing }
    this.patience = patience
  }

  // ---- Session

  registerPlugin(plugins: ChatPlugins) {
    this.plugins = { ...this.plugins, ...plugins }
  }

  login({ userID, userSig }: { userID: string; userSig: string }) {
    if (this.me && this.me !== userID) this.leave()
    this.settleLogin?.reject(closed)
    this.me = userID
    this.userSig = userSig
    return new Promise<Answer>((resolve, reject) => {
      this.settleLogin = { resolve, reject }
      this.line?.close()
      this.line = new ReconnectingSocket(this.address, this.timing, {
        onOpen: () => this.enter(),
        onEvent: event => this.receive(event),
        onVersion: version => (this.version = this.listVersion = version),
        onState: state => {
          if (state !== 'connected') this.isOpen = false
          this.emit(EVENT.NET_STATE_CHANGE, { state })
        },
      })
      this.line.open()
    })
  }

  now = () => Date.now() + this.ahead

  private enter() {
    const line = this.line!
    const account = { userID: this.me, userSig: this.userSig, device: this.device }
    line.ask('login', account, ({ code, message = '', data }) => {
      if (code) return this.refused({ code, message })
      this.ahead = (data as { now: number }).now - Date.now()
      this.settleLogin?.resolve(ok(null))
      this.settleLogin = undefined
      this.catchUp()
    })
  }

  /** The service has refused the account. It is not asked again until `login` brings another signature. */
  private refused(failure: ChatFailure) {
    this.line?.close()
    const isExpired = failure.code === CODE.SIGNATURE_EXPIRED
    if (!isExpired && !this.settleLogin) for (const request of [...this.requests]) request.refuse(failure)
    if (this.settleLogin) this.settleLogin.reject(failure)
    else if (isExpired) this.emit(EVENT.SIGNATURE_EXPIRED, undefined)
    else this.emit(EVENT.KICKED_OUT, { message: failure.message })
    this.settleLogin = undefined
  }

  /** Fetches what happened since this phone last knew everything, page by page. */
  private catchUp(room = firstPortion) {
    const line = this.line!
    const question = { since: this.version, listSince: this.listVersion, room }
    const asked = performance.now()
    line.ask('catchUp', question, ({ code, message = '', data }) => {
      if (code) {
        this.emit(EVENT.ERROR, { code, message })
        return line.retry()
      }
      const isQuick = performance.now() - asked < this.timing.beat / 5
      const missed = data as MissedEvents
      if (missed.reset) this.startAnew()
      this.version = missed.version
      this.receiveMessages(missed.messages)
      this.receiveChanges(missed.changed)
      this.receiveRead(missed.read)
      if (missed.deleted.length) this.emit(EVENT.MESSAGE_DELETED, missed.deleted)
      if (missed.more) return this.catchUp(isQuick ? 2 * room : room)
      missed.removed.forEach(this.conversations.remove)
      this.isOpen = true
      line.connected()
      for (const request of this.requests) this.put(request)
      this.reportReady(missed.applications!)
      this.signals.renew(missed.signals ?? [])
    })
  }

  /** The service was set up anew and knows nothing of what this phone remembers. */
  private startAnew() {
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
    this.leave()
    return ok(null)
  }

  private leave() {
    const wasReady = this.isReady
    this.line?.close()
    this.line = undefined
    this.isOpen = this.isReady = false
    this.me = this.userSig = ''
    this.version = this.listVersion = 0
    this.conversations.clear()
    this.signals.clear()
    this.settleLogin?.reject(closed)
    this.settleLogin = undefined
    for (const request of [...this.requests]) request.refuse(closed)
    if (wasReady) this.emit(EVENT.SDK_NOT_READY, undefined)
  }

  destroy() {
    this.handlers.clear()
    this.leave()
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

  // ---- What the service tells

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
        return this.signals.take(event.signal)
      case 'work':
        return emitAppEvent('work')
      case 'friends':
        return this.emit(EVENT.FRIEND_LIST_UPDATED, undefined)
      case 'applications':
        return this.emit(EVENT.FRIEND_APPLICATION_LIST_UPDATED, readApplications(event.applications))
    }
  }

  /** The echo of an own message answers its send, if that is still under way, and is no new message. */
  private receiveMessages(messages: WireMessage[]) {
    const isOwn = ({ ID }: WireMessage) => ID.startsWith(this.origin) || this.sending.has(ID)
    const whole = withoutIncomplete(messages)
    for (const message of whole.filter(isOwn))
      for (const request of this.requests) if (request.ID === message.ID) request.accept({ message } as never)
    const others = whole.filter(message => !isOwn(message))
    if (others.length) this.emit(EVENT.MESSAGE_RECEIVED, others.map(this.read))
  }

  private receiveChanges(all: WireMessage[]) {
    const changed = withoutIncomplete(all)
    const messages = changed.map(this.read)
    messages.forEach((message, index) => this.conversations.renew(changed[index], message.conversationID))
    const recalled = messages.filter(message => message.isRevoked)
    const modified = messages.filter(message => !message.isRevoked)
    if (recalled.length) this.emit(EVENT.MESSAGE_RECALLED, recalled)
    if (modified.length) this.emit(EVENT.MESSAGE_MODIFIED, modified)
  }

  private receiveRead(messages: WireMessage[]) {
    if (messages.length) this.emit(EVENT.MESSAGE_READ, withoutIncomplete(messages).map(this.read))
  }

  private readonly read = (message: WireMessage) => readMessage(message, this.me)

  private reportList() {
    if (this.isReady) this.reportListSoon()
  }

  private readonly reportListSoon = throttle(() => {
    if (this.isReady) this.emit(EVENT.CONVERSATION_LIST_UPDATED, undefined)
  }, listPause)

  // ---- Requests

  /**
   * Asks the service, now or when there is a line again. After a broken connection it asks once more: the
   * service does nothing twice. Without a line it gives up after 15 s, but for messages that have left the phone
   * (they may have arrived) and requests that are `lasting`.
   */
  private request<Data>(
    name: string,
    data?: unknown,
    { ID, lasting, receive }: { ID?: string; lasting?: boolean; receive?: (data: Data) => void } = {},
  ): Promise<Answer<Data>> {
    if (!this.me) return Promise.reject(closed)
    // A copy, since the caller may change the data before there is a line.
    const content = JSON.stringify(data ?? null)
    if (content.length > maxContentLength) return Promise.reject(tooLong)
    return new Promise((resolve, reject) => {
      const request: Request = {
        ID,
        name,
        data: JSON.parse(content),
        left: false,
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
        clearTimeout(patience)
        return this.requests.delete(request)
      }
      const giveUp = (wasOpen: boolean) => {
        if (lasting || (ID && request.left)) return
        // The line has come back meanwhile, maybe just now: the answer is on its way.
        if (this.isOpen && !wasOpen) patience = setTimeout(giveUp, this.patience, true)
        else request.refuse(noLine)
      }
      let patience = setTimeout(giveUp, this.patience, this.isOpen)
      this.requests.add(request)
      if (this.isOpen) this.put(request)
    })
  }

  private put(request: Request) {
    request.left = true
    this.line!.ask(request.name, request.data, ({ code, message = '', data }) =>
      code ? request.refuse({ code, message }) : request.accept(data as never),
    )
  }

  private async done(name: string, data?: unknown): Promise<Answer> {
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
    this.done('pin', { conversationID, isPinned })

  deleteConversation = (conversationID: string) => this.done('hide', { conversationID })

  /**
   * Without a line the service learns of it later. Messages that have come since stay unread: a phone that has not
   * been told of any yet can't say which, and gives up.
   */
  async markRead(conversationID: string) {
    this.emit(EVENT.CONVERSATION_READ, conversationID)
    const held = this.conversations.get(conversationID)
    if (held && !held.unreadCount && !held.groupAtInfoList.length) return ok(null)
    this.conversations.markRead(conversationID)
    this.reportList()
    await this.request('markRead', { conversationID, upTo: held?.order }, { lasting: !!held })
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
    return ok({ ...data, messageList: withoutIncomplete(data.messageList).map(this.read) })
  }

  private sender = () => ({
    ID: `${this.origin}-${++this.made}`,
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
    // Can be heard before it is sent.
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
    // The people it mentions may not be in the other conversation.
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

  /** A message sent twice, by an impatient finger or a retry, is one message. */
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
        { ID, receive: accepted => this.sent(message, accepted) },
      )
      return message
    } catch (failure) {
      message.status = 'fail'
      this.emit(EVENT.MESSAGE_FAILED, [{ ...message }])
      throw failure
    }
  }

  private sent(message: ChatMessage, accepted: Accepted) {
    deleteUnsentFile(message.ID)
    Object.assign(message, this.read(accepted.message))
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
    // Waits for a line, as every request does.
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
    return ok({ message: this.read(data.message) })
  }

  deleteMessages = (messages: ChatMessage[]) =>
    this.done('deleteMessages', { IDs: messages.map(message => message.ID) })

  async modifyMessage({ ID, payload }: ChatMessage) {
    const { data } = await this.request<{ message: WireMessage }>('modify', { ID, payload })
    return ok({ message: this.read(data.message) })
  }

  async changeData({ ID }: Pick<ChatMessage, 'ID'>, fields: Record<string, unknown>) {
    const { data } = await this.request<{ message: WireMessage }>('changeData', { ID, fields })
    return ok({ message: this.read(data.message) as ChatMessage<'TIMCustomElem'> })
  }

  // ---- Signals

  /** The id is made here: asked again after a broken connection, the service sends no second one. */
  sendSignal = <Data>(signal: NewSignal<Data>) =>
    this.request<Signal<Data>>('signal', { ID: randomId(), ...signal }, { receive: this.signals.take })

  standingSignals = () => this.signals.received()

  endSignal = (ID: string, data: unknown = null) =>
    this.request<Signal>('endSignal', { ID, data }, { receive: this.signals.take })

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

  updateFriend: ChatClient['updateFriend'] = friend => this.done('updateFriend', friend)
  addFriend: ChatClient['addFriend'] = application => this.done('addFriend', application)
  deleteFriends = (userIDList: string[]) => this.done('deleteFriends', { userIDList })
  checkFriend: ChatClient['checkFriend'] = ({ userIDList }) => this.request('checkFriend', { userIDList })

  async getFriendApplicationList() {
    const { data } = await this.request<FriendApplications>('applications')
    return ok(readApplications(data))
  }

  markFriendApplicationsRead = () => this.done('markApplicationsRead')
  acceptFriendApplication: ChatClient['acceptFriendApplication'] = application =>
    this.done('acceptApplication', application)
  refuseFriendApplication: ChatClient['refuseFriendApplication'] = application =>
    this.done('refuseApplication', application)

  getFriendGroupList: ChatClient['getFriendGroupList'] = () => this.request('friendGroups')
  createFriendGroup: ChatClient['createFriendGroup'] = group => this.done('createFriendGroup', group)
  renameFriendGroup: ChatClient['renameFriendGroup'] = names => this.done('renameFriendGroup', names)
  deleteFriendGroup: ChatClient['deleteFriendGroup'] = group => this.done('deleteFriendGroup', group)
  addToFriendGroup: ChatClient['addToFriendGroup'] = group => this.done('addToFriendGroup', group)
  removeFromFriendGroup: ChatClient['removeFromFriendGroup'] = group =>
    this.done('removeFromFriendGroup', group)

  getBlacklist: ChatClient['getBlacklist'] = () => this.request('blacklist')
  addToBlacklist = (userIDList: string[]) => this.done('block', { userIDList })
  removeFromBlacklist = (userIDList: string[]) => this.done('unblock', { userIDList })

  // ---- Groups

  getGroupList: ChatClient['getGroupList'] = () => this.request('groups')
  getGroup = (groupID: string) => this.request<{ group: Group }>('group', { groupID })

  /** Asked again after a broken connection, or by a user who got no answer, the service makes no second group. */
  createGroup: ChatClient['createGroup'] = async ({ groupID, ...group }) => {
    const { key, end } = trackRequest(`${this.me} group`, 'createGroup', JSON.stringify(group))
    try {
      const answer = await this.request<{ group: Group }>('createGroup', {
        groupID: groupID || key,
        ...group,
      })
      end(true)
      return answer
    } catch (error) {
      end(![noLine.code, closed.code].includes((error as ChatFailure).code))
      throw error
    }
  }

  updateGroup: ChatClient['updateGroup'] = group => this.request('updateGroup', group)

  async getGroupMemberList(list: Parameters<ChatClient['getGroupMemberList']>[0]) {
    const { data } = await this.request<{ memberList: GroupMember[] }>('groupMembers', list)
    return ok({ memberList: data.memberList.map(readProfile) })
  }

  addGroupMember: ChatClient['addGroupMember'] = members => this.request('addGroupMember', members)
  removeGroupMembers: ChatClient['removeGroupMembers'] = members => this.done('removeGroupMembers', members)
  setNameCard: ChatClient['setNameCard'] = card => this.done('setNameCard', card)
  changeGroupOwner: ChatClient['changeGroupOwner'] = owner => this.request('changeGroupOwner', owner)
  quitGroup = (groupID: string) => this.done('quitGroup', { groupID })
  dissolveGroup = (groupID: string) => this.done('dissolveGroup', { groupID })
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
