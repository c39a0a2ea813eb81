import { administrator } from '../../src/api/records/chat'
import { TYPES, type ConversationType, type CustomMessagePayload } from '../../src/chat/client/types'
import { noticeNews, type NoticeName } from '../../src/chat/noticeKinds'
import type { JobQueue } from '../storage/jobQueue'
import type { Base } from '../base'
import type { People } from '../people'
import type { PushService } from '../push'
import { newId } from '../storage/records'
import type { Sessions } from '../sessions'
import { ChatDatabase, type MessageRow } from './database'
import { Friends } from './friends'
import { Groups } from './groups'
import { History } from './history'
import { Phones } from './phones'
import { Pins } from './pins'
import { Profiles } from './profiles'
import { Signals } from './signals'
import { Signatures } from './signature'
import { conversationTypeOf, Threads } from './threads'

/** A business notice, which the chat shows as a card. People are identified by `userId`. */
export interface Notice {
  /** People in a list get it a little later, since there may be thousands. */
  to: string | string[]
  /** By default, the company. */
  from?: string
  description: NoticeName
  /** The fields of the card. */
  data: object
  /** Turns off the push notice. */
  isQuiet?: boolean
}

/** A notice with chat accounts instead of user ids. */
interface Card extends Partial<CustomMessagePayload> {
  /** A chat account, or a group's id with `conversationType` "GROUP". People in a list get it a little later. */
  to: string | string[]
  conversationType?: Exclude<ConversationType, '@TIM#SYSTEM'>
  /** A chat account. By default, the company. */
  from?: string
  description: string
  /** The fields of the card, as JSON. */
  data: string
  /** Chat accounts for which the card doesn't count as unread. */
  knownTo?: string[]
  isQuiet?: boolean
}

/** Reindexes old notices, since earlier versions indexed less of their text. */
export const reindexNoticesJob = 'notices of the history'

const receiversPerJob = 10

export class Chat {
  readonly db
  readonly profiles
  readonly phones
  readonly threads
  readonly friends
  readonly groups
  readonly history
  readonly pins
  readonly signals
  readonly signatures
  readonly sessions
  readonly now
  private readonly people
  private readonly push
  private readonly jobQueue

  constructor(
    {
      db,
      people,
      sessions,
      push,
      jobQueue,
      now,
    }: Base & { people: People; sessions: Sessions; push: PushService; jobQueue: JobQueue },
    /** The key that signs credentials of chat accounts. */
    secret: string,
  ) {
    this.now = now
    this.people = people
    this.push = push
    this.jobQueue = jobQueue
    this.db = new ChatDatabase(db)
    this.profiles = new Profiles(people, now)
    this.phones = new Phones(this.db)
    this.threads = new Threads(this.db, this.profiles, this.phones, now)
    this.threads.onRecall.add(({ id: message, thread, sender: from, receiver: to }) =>
      push.recall({ conversationType: conversationTypeOf(thread), from, to, message }),
    )
    this.threads.onRead.add((user, conversationID) => push.dropConversation(user, conversationID))
    this.friends = new Friends(this.db, this.threads, this.profiles, this.phones, now)
    this.groups = new Groups(this.db, this.threads, this.profiles, this.phones, jobQueue, now)
    this.history = new History(this.db, this.threads)
    this.pins = new Pins(this.db, this.threads, now)
    this.signals = new Signals(this.phones, now)
    this.signatures = new Signatures(secret)
    this.sessions = sessions
    // Names of leavers get a suffix, which phones have to show.
    people.onLeave(userId => {
      const { userCode } = people.user(userId)!
      this.profiles.invalidate(userCode)
      this.threads.sendNameChange(userCode)
    })
    jobQueue.on('notice', subject => {
      const [id, ...receivers] = subject.split(' ')
      const { notice } = this.db.get<{ notice: string }>('select notice from chat_notice where id = ?', id)!
      for (const to of receivers) this.sendCard({ ...(JSON.parse(notice) as Card), to })
    })
    jobQueue.on(reindexNoticesJob, place => {
      const next = this.history.reindexNotices(place)
      if (next) jobQueue.enqueueLast(reindexNoticesJob, next)
    })
    jobQueue.on('text', subject => this.write(...(JSON.parse(subject) as [string, string])))
    jobQueue.on('notice told', id => this.db.remove('chat_notice', { id }))
  }

  /** The credentials with which the app logs in to the chat. */
  account = (userCode: string, token: string) => ({
    sdkAppid: 'company',
    userSig: this.signatures.sign(userCode, this.sessions.idOf(token)),
  })

  /** Removes a deleted account from all groups and friend lists. */
  leave(userCode: string) {
    for (const { groupID } of this.groups.list(userCode)) this.groups.leaveGroup(userCode, groupID)
    this.friends.leave(userCode)
  }

  notify({ to, from, data, ...notice }: Notice) {
    const codes = this.people.chatAccounts([to].flat().filter(userId => userId !== from))
    const card = { ...notice, from: from && this.people.user(from)?.userCode, data: JSON.stringify(data) }
    if (Array.isArray(to)) this.sendCard({ ...card, to: codes })
    else if (codes.length) this.sendCard({ ...card, to: codes[0] })
  }

  /** Adds a notice with an earlier time, for sample data. With `isKnown`, it doesn't count as unread. */
  addPastNotice(
    { to, description, data }: Pick<Notice, 'to' | 'description' | 'data'>,
    at: number,
    isKnown = false,
  ) {
    const payload = { description, data: JSON.stringify(data), extension: '' }
    const notice = { type: TYPES.CUSTOM, conversationType: TYPES.C2C, from: administrator, payload } as const
    return this.people
      .chatAccounts([to].flat())
      .map(to => this.threads.append({ ...notice, ID: newId(), to }, { at, knownTo: isKnown ? [to] : [] }))
  }

  sendCard({ to, ...notice }: Card) {
    const {
      conversationType = TYPES.C2C,
      from = administrator,
      description,
      data,
      extension = '',
      knownTo,
      isQuiet,
    } = notice
    if (typeof to !== 'string') {
      const id = newId()
      this.db.insert('chat_notice', { id, notice: JSON.stringify(notice) })
      const receivers = [...new Set(to)]
      const jobs = []
      while (receivers.length) jobs.push([id, ...receivers.splice(0, receiversPerJob)].join(' '))
      this.jobQueue.enqueueAll('notice', jobs)
      return this.jobQueue.enqueueLast('notice told', id)
    }
    // People who have left the company get no notices.
    if (conversationType === TYPES.C2C && !this.profiles.isActive(to)) return
    const payload = { data, description, extension }
    const needReadReceipt = from !== administrator
    const message = { ID: newId(), type: TYPES.CUSTOM, conversationType, from, to, payload, needReadReceipt }
    const row = this.threads.append(message, { knownTo })
    // Notices from people belong to the history, like their messages.
    if (from !== administrator) this.history.addMessage(row)
    const text = isQuiet ? undefined : noticeNews(description, data)
    if (text) this.sendPushNotice(row, text)
  }

  /** Sends a text from the company, but not to people who have left. People in a list get it a little later. */
  write(userId: string | string[], text: string) {
    if (Array.isArray(userId))
      return this.jobQueue.enqueueAll(
        'text',
        userId.map(id => JSON.stringify([id, text])),
      )
    const [to] = this.people.chatAccounts([userId])
    if (!to || !this.profiles.isActive(to)) return
    const from = administrator
    const conversationType = TYPES.C2C
    const draft = { ID: newId(), type: TYPES.TEXT, conversationType, from, to, payload: { text } }
    this.sendPushNotice(this.threads.append(draft), text)
  }

  private sendPushNotice({ id: message, thread, sender: from, receiver: to }: MessageRow, text: string) {
    const { nick: title } = this.profiles.of(from)
    const notice = { title, text, conversationType: conversationTypeOf(thread), to, from, message }
    this.db.afterCommit(() => this.push.send(to, notice))
  }
}
