import { hasNetwork, isForeground, onForeground, onOffline, onOnline } from './network'

interface LineRequest {
  id: number
  name: string
  data?: unknown
}

export interface SocketResponse {
  id: number
  /** 0 for a request that went well. */
  code: number
  message?: string
  data?: unknown
}

/**
 * All that one request has changed for this phone, so that it arrives whole or not at all. `version` is what the
 * phone has reached by it: after a lost connection it asks for everything since.
 */
export interface SocketFrame<Event> {
  version?: number
  items: (Event | SocketResponse)[]
}

export const standardTiming = {
  /** The pause between two pings. A line is dropped when one stays without an answer until the next. */
  beat: 5000,
  /** How long the answer to a ping may take when the app comes to the front. */
  quickBeat: 4000,
  connect: 10_000,
  firstRetry: 500,
  longestRetry: 3000,
  /** While the app is in the background. */
  longestRest: 15_000,
  /** While the phone itself reports no network. */
  withoutNetwork: 6000,
}

export type Timing = typeof standardTiming
type LineState = 'connected' | 'connecting' | 'disconnected'

/** Characters that leave in a millisecond on the slowest line: whatever follows a long request waits for it. */
const slowest = 5

interface LineHandlers<Event> {
  /** A new connection: log in and catch up, then call `connected`. */
  onOpen: () => void
  onEvent: (event: Event) => void
  /** Called after everything in a frame was handled. */
  onVersion?: (version: number) => void
  onState?: (state: LineState) => void
}

/**
 * The lines without a connection, by server. The first one of each server tries again and again; the others
 * follow as soon as it gets through.
 */
const waiting = new Map<string, Set<{ open: () => void; retryLater: () => void }>>()

/** A connection to the company server that is opened again whenever it breaks, until `close`. */
export class ReconnectingSocket<Event extends { event: string }> {
  private socket?: WebSocket
  private readonly waiting
  private asked = new Map<number, (answer: SocketResponse) => void>()
  private lastId = 0
  private failures = 0
  private heard = false
  /** Until then what was said may still be leaving. */
  private leavesUntil = 0
  private closed = false
  private timers: Partial<Record<'retry' | 'connect' | 'beat' | 'quickBeat', ReturnType<typeof setTimeout>>> =
    {}

  private readonly stopWaking = [
    onOnline(() => this.wake()),
    onOffline(() => this.wake()),
    onForeground(front => front && this.wake()),
  ]

  constructor(
    /** With http or ws. */
    private readonly address: string,
    private readonly timing: Timing,
    private readonly handlers: LineHandlers<Event>,
  ) {
    const { host } = new URL(address)
    this.waiting = waiting.get(host) ?? new Set()
    waiting.set(host, this.waiting)
  }

  open() {
    if (this.closed || this.socket) return
    this.clearTimers()
    this.handlers.onState?.('connecting')
    const socket = new WebSocket(this.address.replace(/^http/, 'ws'))
    this.socket = socket
    this.leavesUntil = 0
    this.timers.connect = setTimeout(() => this.drop(), this.timing.connect)
    socket.onopen = () => {
      this.clearTimers()
      this.heard = true
      this.timers.beat = setInterval(() => this.beat(), this.timing.beat)
      this.waiting.delete(this)
      this.handlers.onOpen()
      for (const line of this.waiting) line.open()
    }
    socket.onmessage = ({ data }) => this.receive(JSON.parse(data))
    socket.onclose = () => this.drop()
    socket.onerror = () => {}
  }

  /** The server has let us in: the next failure starts with short waits again. */
  connected() {
    this.failures = 0
    this.handlers.onState?.('connected')
  }

  /** The answer is handled before anything that follows it. Nothing comes when the connection breaks first. */
  ask(name: string, data: unknown, onAnswer: (answer: SocketResponse) => void = () => {}) {
    const request: LineRequest = { id: ++this.lastId, name, data }
    this.asked.set(request.id, onAnswer)
    if (this.socket?.readyState !== 1) return
    const text = JSON.stringify(request)
    this.leavesUntil = Math.max(this.leavesUntil, performance.now()) + text.length / slowest
    this.socket.send(text)
  }

  /** The phone has found or lost a network, or is in use again: tries at once, or checks the open connection. */
  private wake() {
    if (!this.socket) return this.open()
    if (this.timers.quickBeat) return
    this.heard = false
    this.ask('ping', undefined)
    this.timers.quickBeat = setTimeout(() => {
      this.timers.quickBeat = undefined
      if (this.isDead()) this.drop(true)
    }, this.timing.quickBeat)
  }

  /** Drops this connection and opens another one after a wait. */
  retry() {
    this.drop()
  }

  close() {
    if (this.closed) return
    this.closed = true
    this.stopWaking.forEach(stop => stop())
    this.drop()
  }

  private isDead = () => !this.heard && performance.now() > this.leavesUntil

  private beat() {
    if (this.isDead()) return this.drop()
    this.heard = false
    this.ask('ping', undefined)
  }

  private receive({ items, version }: SocketFrame<Event>) {
    this.heard = true
    for (const item of items)
      try {
        this.take(item)
      } catch (error) {
        // The others are good all the same.
        console.error('line', item, error)
      }
    if (version !== undefined) this.handlers.onVersion?.(version)
  }

  private take(item: Event | SocketResponse) {
    if ('event' in item) return this.handlers.onEvent(item)
    const onAnswer = this.asked.get(item.id)
    this.asked.delete(item.id)
    onAnswer?.(item)
  }

  /** Doesn't wait for the socket to close: that takes minutes when the connection is dead. */
  private drop(atOnce = false) {
    this.clearTimers()
    const { socket } = this
    if (socket) {
      socket.onopen = socket.onmessage = socket.onclose = null
      this.socket = undefined
      this.asked.clear()
      socket.close()
      this.handlers.onState?.('disconnected')
    }
    if (this.closed) return this.stopWaiting()
    this.waiting.add(this)
    if (atOnce) this.open()
    else if (this.isFirst()) this.retryLater()
  }

  private isFirst = () => this.waiting.values().next().value === this

  retryLater() {
    const longest = isForeground() ? this.timing.longestRetry : this.timing.longestRest
    const wait = Math.min(this.timing.firstRetry * 2 ** this.failures++, longest) * (0.5 + Math.random() / 2)
    const shortest = hasNetwork() ? 0 : this.timing.withoutNetwork
    this.timers.retry = setTimeout(() => this.open(), Math.max(wait, shortest))
  }

  /** The next line takes over the tries. */
  private stopWaiting() {
    const wasFirst = this.isFirst()
    this.waiting.delete(this)
    if (wasFirst) this.waiting.values().next().value?.retryLater()
  }

  private clearTimers() {
    Object.values(this.timers).forEach(clearTimeout)
    this.timers = {}
  }
}
