import type { WireEvent } from '../../src/chat/client/protocol'
import type { SocketResponse } from '../../src/platform/reconnectingSocket'

/** What many phones get is encoded once, and lies in the memory once. */
export type Piece = string | Buffer
/** Part of an event that is made when the phone has its turn: for thousands at once it would take too long. */
type LatePiece = () => Piece[]
type Pieces = (Piece | LatePiece)[]

/** Bytes that leave for a user's phones and have not arrived. A phone that is further behind connects anew. */
const mostUnread = 32 * 1024 * 1024

/** Milliseconds for which frames leave in one go. */
const turn = 5
/** Milliseconds of a turn for one phone. With a frame each, busy people fell ever further behind the others. */
const share = 1

/** Phones that take several turns. */
const many = 1000

/** One open connection of a user. */
export interface Phone {
  user: string
  /** Names the phone, also on its next connection. */
  device: string
  /** The sign-in that it uses. */
  session: string
  /** It has caught up and now hears of everything as it happens. */
  isLive: boolean
  /** One frame. */
  send: (...pieces: Piece[]) => void
  /** Bytes that have not left. */
  bufferedBytes: () => number
  disconnect: () => void
}

/**
 * The connected phones. All that one request changes for a phone leaves in one frame, with the version that the
 * phone has reached by it. So a broken line can't separate a message from its unread count.
 */
export class Phones {
  private readonly connected = new Map<string, Set<Phone>>()
  private waiting = new Map<Phone, Pieces>()
  /** Frames for phones whose turn comes later: of thousands, others need not wait for the last one. */
  private readonly late = new Map<Phone, Pieces[]>()

  constructor(private readonly version: () => number) {}

  add(phone: Phone) {
    const phones = this.connected.get(phone.user) ?? new Set()
    this.connected.set(phone.user, phones.add(phone))
  }

  remove(phone: Phone) {
    phone.isLive = false
    this.late.delete(phone)
    const phones = this.connected.get(phone.user)
    phones?.delete(phone)
    if (!phones?.size) this.connected.delete(phone.user)
  }

  isConnected = (user: string) => this.connected.has(user)
  isDeviceConnected = (user: string, device: string) =>
    [...(this.connected.get(user) ?? [])].some(phone => phone.device === device)

  /** The user has done something on the phone with this sign-in: the others show it too. */
  notifyOtherPhones(user: string, session: string) {
    for (const phone of this.connected.get(user) ?? [])
      if (phone.isLive && phone.session !== session) this.queue(phone, '{"event":"work"}')
  }

  /** To every phone of the user, but for the one that knows it already. */
  tell(user: string, event: WireEvent | Pieces, except?: Phone) {
    const phones = [...(this.connected.get(user) ?? [])].filter(phone => phone.isLive && phone !== except)
    if (!phones.length) return
    const pieces = Array.isArray(event) ? event : [JSON.stringify(event)]
    for (const phone of phones) this.queue(phone, ...pieces)
  }

  /** Whether thousands hear of what has just been done. */
  tellsMany = () => this.waiting.size > many
  /** Whether thousands have yet to hear of something. */
  areBehind = () => this.late.size > many

  /** To one device of the user. */
  tellDevice(user: string, device: string, event: WireEvent) {
    for (const phone of this.connected.get(user) ?? [])
      if (phone.isLive && phone.device === device) this.queue(phone, JSON.stringify(event))
  }

  answer(phone: Phone, answer: SocketResponse) {
    this.queue(phone, JSON.stringify(answer))
  }

  /** Each in a frame of its own, since a long one could exceed the limit together with others. */
  tellAlone(phone: Phone, ...events: (() => WireEvent)[]) {
    this.flush()
    const end = performance.now() + turn
    for (const event of events) this.send(phone, ['{"items":[', () => [JSON.stringify(event())], ']}'], end)
  }

  private queue(phone: Phone, ...item: Pieces) {
    if (!this.waiting.size) queueMicrotask(() => this.flush())
    const items = this.waiting.get(phone)
    if (items) items.push(',', ...item)
    else this.waiting.set(phone, item)
  }

  private flush() {
    const { waiting } = this
    this.waiting = new Map()
    const end = performance.now() + turn
    for (const [phone, items] of waiting)
      this.send(
        phone,
        [`{${phone.isLive ? `"version":${this.version()},` : ''}"items":[`, ...items, ']}'],
        end,
      )
  }

  /** Each phone gets what there is time for, and the rest after the others: one that has missed much holds up nobody. */
  private sendLate() {
    const end = performance.now() + turn
    for (const [phone, frames] of this.late) {
      const begin = performance.now()
      if (begin > end) return void setImmediate(() => this.sendLate())
      this.late.delete(phone)
      do this.write(phone, frames.shift()!)
      while (frames.length && performance.now() < begin + share)
      if (frames.length) this.late.set(phone, frames)
    }
  }

  private send(phone: Phone, pieces: Pieces, end: number) {
    const before = this.late.get(phone)
    if (before) return void before.push(pieces)
    if (performance.now() <= end) return this.write(phone, pieces)
    if (!this.late.size) setImmediate(() => this.sendLate())
    this.late.set(phone, [pieces])
  }

  private write(phone: Phone, pieces: Pieces) {
    const frame: Piece[] = []
    try {
      for (const piece of pieces.flatMap(piece => (typeof piece === 'function' ? piece() : [piece]))) {
        const last = frame.at(-1)
        if (typeof piece === 'string' && typeof last === 'string') frame[frame.length - 1] = last + piece
        else frame.push(piece)
      }
    } catch (error) {
      // It connects anew, and asks for what it has missed.
      console.error('chat', error)
      return phone.disconnect()
    }
    phone.send(...frame)
    const phones = [...(this.connected.get(phone.user) ?? [phone])]
    if (phones.reduce((sum, { bufferedBytes }) => sum + bufferedBytes(), 0) > mostUnread)
      phones.reduce((most, one) => (one.bufferedBytes() > most.bufferedBytes() ? one : most)).disconnect()
  }
}
