import type { WireEvent } from '../../src/chat/client/protocol'
import type { LineAnswer } from '../../src/platform/line'

/** One open connection of a user. */
export interface Phone {
  user: string
  /** Names the phone, also on its next connection. */
  device: string
  /** The sign-in that it uses. */
  session: string
  /** It has caught up and now hears of everything as it happens. */
  live: boolean
  send: (frame: string) => void
}

/**
 * The connected phones. All that one request changes for a phone leaves in one frame, with the version that the
 * phone has reached by it. So a broken line can't separate a message from its unread count.
 */
export class Phones {
  private readonly connected = new Map<string, Set<Phone>>()
  private waiting = new Map<Phone, string[]>()

  constructor(private readonly version: () => number) {}

  add(phone: Phone) {
    const phones = this.connected.get(phone.user) ?? new Set()
    this.connected.set(phone.user, phones.add(phone))
  }

  remove(phone: Phone) {
    phone.live = false
    const phones = this.connected.get(phone.user)
    phones?.delete(phone)
    if (!phones?.size) this.connected.delete(phone.user)
  }

  isConnected = (user: string) => this.connected.has(user)
  isDeviceConnected = (user: string, device: string) =>
    [...(this.connected.get(user) ?? [])].some(phone => phone.device === device)

  /** The user has done something on the phone with this sign-in: the others show it too. */
  tellOfWork(user: string, session: string) {
    for (const phone of this.connected.get(user) ?? [])
      if (phone.live && phone.session !== session) this.queue(phone, '{"event":"work"}')
  }

  /** To every phone of the user, but for the one that knows it already. */
  tell(user: string, event: WireEvent | string, except?: Phone) {
    const phones = [...(this.connected.get(user) ?? [])].filter(phone => phone.live && phone !== except)
    if (!phones.length) return
    const text = typeof event === 'string' ? event : JSON.stringify(event)
    for (const phone of phones) this.queue(phone, text)
  }

  /** To one device of the user. */
  tellDevice(user: string, device: string, event: WireEvent) {
    for (const phone of this.connected.get(user) ?? [])
      if (phone.live && phone.device === device) this.queue(phone, JSON.stringify(event))
  }

  answer(phone: Phone, answer: LineAnswer) {
    this.queue(phone, JSON.stringify(answer))
  }

  /** In a frame of its own, since a long one could exceed the limit together with others. */
  tellAlone(phone: Phone, event: WireEvent) {
    this.flush()
    phone.send(`{"items":[${JSON.stringify(event)}]}`)
  }

  private queue(phone: Phone, item: string) {
    if (!this.waiting.size) queueMicrotask(() => this.flush())
    const items = this.waiting.get(phone)
    if (items) items.push(item)
    else this.waiting.set(phone, [item])
  }

  private flush() {
    const { waiting } = this
    this.waiting = new Map()
    for (const [phone, items] of waiting)
      phone.send(`{${phone.live ? `"version":${this.version()},` : ''}"items":[${items.join()}]}`)
  }
}
