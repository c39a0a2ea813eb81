import type { WireEvent } from '../../src/chat/client/protocol'
import type { SocketResponse } from '../../src/platform/reconnectingSocket'
import type { ChatDatabase } from './database'

/** A long part for many phones is one `Buffer`, so that it is encoded and stored only once. */
export type FramePart = string | Buffer
/** Created when the frame is written. Creating it for thousands of phones at once takes too long. */
type LazyFramePart = () => FramePart[]
type FrameContent = (FramePart | LazyFramePart)[]

/** For all phones of a user together. Above this, the slowest phone is disconnected, and reconnects. */
const maxBufferedBytes = 32 * 1024 * 1024

/** How long frames are written before other requests run, in ms. */
const maxSendTime = 5
/** Length of a phone's turn to get frames, in ms. With one frame per turn, phones with many frames fell behind. */
const maxTimePerPhone = 1

/** Sending to more phones takes longer than `maxSendTime`. */
const manyPhones = 1000

/** An open connection of a user. */
export interface Phone {
  user: string
  /** The phone's id, which stays the same after a reconnect. */
  device: string
  session: string
  /** Whether the phone has loaded what it missed, and gets events as they happen. */
  isLive: boolean
  send: (...parts: FramePart[]) => void
  bufferedBytes: () => number
  disconnect: () => void
}

/**
 * The connected phones. All changes of a request are sent in one frame with the new counter of changes, so a lost
 * connection can't separate a message from its unread count.
 */
export class Phones {
  private readonly connected = new Map<string, Set<Phone>>()
  private queuedItems = new Map<Phone, FrameContent>()
  /** Frames that are sent after other requests, since these can't wait for thousands of phones. */
  private readonly delayedFrames = new Map<Phone, FrameContent[]>()

  constructor(private readonly db: Pick<ChatDatabase, 'version' | 'afterCommit'>) {}

  add(phone: Phone) {
    const phones = this.connected.get(phone.user) ?? new Set()
    this.connected.set(phone.user, phones.add(phone))
  }

  remove(phone: Phone) {
    phone.isLive = false
    this.delayedFrames.delete(phone)
    const phones = this.connected.get(phone.user)
    phones?.delete(phone)
    if (!phones?.size) this.connected.delete(phone.user)
  }

  isConnected = (user: string) => this.connected.has(user)
  isDeviceConnected = (user: string, device: string) =>
    [...(this.connected.get(user) ?? [])].some(phone => phone.device === device)

  /** Tells the user's phones with other sessions to reload changed data. */
  notifyOtherPhones(user: string, session: string) {
    for (const phone of this.connected.get(user) ?? [])
      if (phone.isLive && phone.session !== session) this.enqueue(phone, '{"event":"work"}')
  }

  /** Sends an event to the user's phones, except to one that has it already. */
  sendToUser(user: string, event: WireEvent | FrameContent, exceptPhone?: Phone) {
    const phones = [...(this.connected.get(user) ?? [])].filter(
      phone => phone.isLive && phone !== exceptPhone,
    )
    if (!phones.length) return
    const parts = Array.isArray(event) ? event : [JSON.stringify(event)]
    for (const phone of phones) this.enqueue(phone, ...parts)
  }

  /** Whether the current request notifies more than `manyPhones`. */
  hasManyQueued = () => this.queuedItems.size > manyPhones
  /** Whether frames for more than `manyPhones` are still delayed. */
  hasManyDelayed = () => this.delayedFrames.size > manyPhones

  sendToDevice(user: string, device: string, event: WireEvent) {
    for (const phone of this.connected.get(user) ?? [])
      if (phone.isLive && phone.device === device) this.enqueue(phone, JSON.stringify(event))
  }

  respond(phone: Phone, response: SocketResponse) {
    this.enqueue(phone, JSON.stringify(response))
  }

  /** Sends each event in its own frame, since phones reconnect if a frame takes too long. */
  sendSeparately(phone: Phone, ...events: (() => WireEvent)[]) {
    this.flush()
    const endsAt = performance.now() + maxSendTime
    for (const event of events)
      this.sendOrDelay(phone, ['{"items":[', () => [JSON.stringify(event())], ']}'], endsAt)
  }

  private enqueue(phone: Phone, ...item: FrameContent) {
    this.db.afterCommit(() => {
      if (!this.queuedItems.size) queueMicrotask(() => this.flush())
      const items = this.queuedItems.get(phone)
      if (items) items.push(',', ...item)
      else this.queuedItems.set(phone, item)
    })
  }

  private flush() {
    const { queuedItems } = this
    this.queuedItems = new Map()
    const { version } = this.db
    const endsAt = performance.now() + maxSendTime
    for (const [phone, items] of queuedItems)
      this.sendOrDelay(
        phone,
        [`{${phone.isLive ? `"version":${version},` : ''}"items":[`, ...items, ']}'],
        endsAt,
      )
  }

  /** Phones take turns, so that one with many frames doesn't delay the others. */
  private sendDelayed() {
    const endsAt = performance.now() + maxSendTime
    for (const [phone, frames] of this.delayedFrames) {
      const begin = performance.now()
      if (begin > endsAt) return void setImmediate(() => this.sendDelayed())
      this.delayedFrames.delete(phone)
      do this.writeFrame(phone, frames.shift()!)
      while (frames.length && performance.now() < begin + maxTimePerPhone)
      if (frames.length) this.delayedFrames.set(phone, frames)
    }
  }

  private sendOrDelay(phone: Phone, parts: FrameContent, endsAt: number) {
    const earlierFrames = this.delayedFrames.get(phone)
    if (earlierFrames) return void earlierFrames.push(parts)
    if (performance.now() <= endsAt) return this.writeFrame(phone, parts)
    if (!this.delayedFrames.size) setImmediate(() => this.sendDelayed())
    this.delayedFrames.set(phone, [parts])
  }

  private writeFrame(phone: Phone, parts: FrameContent) {
    const frame: FramePart[] = []
    try {
      for (const part of parts.flatMap(part => (typeof part === 'function' ? part() : [part]))) {
        const last = frame.at(-1)
        if (typeof part === 'string' && typeof last === 'string') frame[frame.length - 1] = last + part
        else frame.push(part)
      }
    } catch (error) {
      // The phone reconnects and requests what it has missed.
      console.error('chat', error)
      return phone.disconnect()
    }
    phone.send(...frame)
    const phones = [...(this.connected.get(phone.user) ?? [phone])]
    if (phones.reduce((sum, { bufferedBytes }) => sum + bufferedBytes(), 0) > maxBufferedBytes)
      phones.reduce((most, one) => (one.bufferedBytes() > most.bufferedBytes() ? one : most)).disconnect()
  }
}
