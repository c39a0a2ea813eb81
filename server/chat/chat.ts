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
import { kindOf, Threads } from './threads'

/** A card for people of the companies, by their `userId`. */
export interface Notice {
  /** Of several, thousands too, each gets it a little later, between the requests of others. */
  to: string | string[]
  /** Without one it comes from the company. */
  from?: string
  /** The kind of the card that shows it. */
  description: NoticeName
  /** What the card shows. */
  data: object
  /** Phones do not announce it, whatever `noticeKinds` has them say. */
  isQuiet?: boolean
}

/** The same by chat accounts, as it is stored. */
interface Card extends Partial<CustomMessagePayload> {
  /**
   * The receiver's user code, or a group's id with `conversationType` "GROUP". Of several, thousands too, each gets
   * it a little later, between the requests of others.
   */
  to: string | string[]
  conversationType?: Exclude<ConversationType, '@TIM#SYSTEM'>
  /** The user code of the sender, if someone stands behind the notice. */
  from?: string
  /** The kind of the card that shows it. */
  description: string
  /** The card's fields as JSON text. */
  data: string
  /** User codes of those for whom it is nothing new: it does not count as unread. */
  knownTo?: string[]
  /** Phones do not announce it, whatever `noticeKinds` has them say. */
  isQuiet?: boolean
}

/** The history reads what old notices say, since an update has taught it more of them. */
export const reindexNoticesJob = 'notices of the history'

/** Of thousands, so many get a notice in one turn. */
const toldAtOnce = 10

/** The company's chat service. */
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
    /** Signs the chat accounts. */
    secret: string,
  ) {
    this.now = now
    this.people = people
    this.push = push
    this.jobQueue = jobQueue
    this.db = new ChatDatabase(db)
    this.profiles = new Profiles(people, now)
    this.phones = new Phones(() => this.db.version)
    this.threads = new Threads(this.db, this.profiles, this.phones, now)
    this.threads.onRecall.add(({ id: message, thread, sender: from, receiver: to }) =>
      push.recall({ conversationType: kindOf(thread), from, to, message }),
    )
    this.threads.onRead.add((user, conversationID) => push.dropConversation(user, conversationID))
    this.friends = new Friends(this.db, this.threads, this.profiles, this.phones, now)
    this.groups = new Groups(this.db, this.threads, this.profiles, this.phones, jobQueue, now)
    this.history = new History(this.db, this.threads)
    this.pins = new Pins(this.db, this.threads, now)
    this.signals = new Signals(this.phones, now)
    this.signatures = new Signatures(secret)
    this.sessions = sessions
    // Their name says so from then on.
    people.onLeave(userId => {
      const { userCode } = people.user(userId)!
      this.profiles.forget(userCode)
      this.threads.renameFor(userCode)
    })
    jobQueue.on('notice', subject => {
      const [id, ...receivers] = subject.split(' ')
      const { notice } = this.db.get<{ notice: string }>('select notice from chat_notice where id = ?', id)!
      for (const to of receivers) this.put({ ...(JSON.parse(notice) as Card), to })
    })
    jobQueue.on(reindexNoticesJob, place => {
      const next = this.history.renewNotices(place)
      if (next) jobQueue.enqueueLast(reindexNoticesJob, next)
    })
    jobQueue.on('text', subject => this.write(...(JSON.parse(subject) as [string, string])))
    jobQueue.on('notice told', id => this.db.remove('chat_notice', { id }))
  }

  /** The chat account that a session record carries. */
  account = (userCode: string, token: string) => ({
    sdkAppid: 'company',
    userSig: this.signatures.sign(userCode, this.sessions.idOf(token)),
  })

  /** Someone's account ends: their groups and friends go on without them. */
  leave(userCode: string) {
    for (const { groupID } of this.groups.list(userCode)) this.groups.goOnWithout(userCode, groupID)
    this.friends.leave(userCode)
  }

  /** Puts a business notice into the conversations of its receivers. */
  notify({ to, from, data, ...notice }: Notice) {
    // Who did it knows.
    const codes = this.people.chatAccounts([to].flat().filter(userId => userId !== from))
    const card = { ...notice, from: from && this.people.user(from)?.userCode, data: JSON.stringify(data) }
    if (Array.isArray(to)) this.put({ ...card, to: codes })
    else if (codes.length) this.put({ ...card, to: codes[0] })
  }

  /** Puts the company's notice of an earlier day there, for samples. With `isKnown` its receivers have read it. */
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

  /** For one person, a group or, a little later, several people. */
  put({ to, ...notice }: Card) {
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
      const turns = []
      while (receivers.length) turns.push([id, ...receivers.splice(0, toldAtOnce)].join(' '))
      this.jobQueue.enqueueAll('notice', turns)
      return this.jobQueue.enqueueLast('notice told', id)
    }
    // Whoever has left hears of nothing.
    if (conversationType === TYPES.C2C && !this.profiles.isHere(to)) return
    const payload = { data, description, extension }
    const needReadReceipt = from !== administrator
    const message = { ID: newId(), type: TYPES.CUSTOM, conversationType, from, to, payload, needReadReceipt }
    const row = this.threads.append(message, { knownTo })
    // As what phones send.
    if (from !== administrator) this.history.addMessage(row)
    const text = isQuiet ? undefined : noticeNews(description, data)
    if (text) this.announce(row, text)
  }

  /** Writes to people in the company's name, unless they have left. Of several each gets it a little later. */
  write(userId: string | string[], text: string) {
    if (Array.isArray(userId))
      return this.jobQueue.enqueueAll(
        'text',
        userId.map(id => JSON.stringify([id, text])),
      )
    const [to] = this.people.chatAccounts([userId])
    if (!to || !this.profiles.isHere(to)) return
    const from = administrator
    const conversationType = TYPES.C2C
    const draft = { ID: newId(), type: TYPES.TEXT, conversationType, from, to, payload: { text } }
    this.announce(this.threads.append(draft), text)
  }

  /** On the phones of its receiver. */
  private announce({ id: message, thread, sender: from, receiver: to }: MessageRow, text: string) {
    const { nick: title } = this.profiles.of(from)
    this.push.send(to, { title, text, conversationType: kindOf(thread), to, from, message })
  }
}
