import { hasNetwork, isForeground, onForeground, onOffline, onOnline } from './network'

interface SocketRequest {
  id: number
  name: string
  data?: unknown
}

export interface SocketResponse {
  id: number
  /** 0 for success. */
  code: number
  message?: string
  data?: unknown
}

/**
 * A WebSocket message from the server. All changes of one request are in the same message, so the phone gets all or
 * none. After a broken connection, the phone asks for everything newer than the last `version`.
 */
export interface SocketFrame<Event> {
  version?: number
  items: (Event | SocketResponse)[]
}

export const standardTiming = {
  /** Time between pings. All times here are in ms. The connection is dropped if nothing arrives between pings. */
  pingInterval: 5000,
  /** Timeout for the ping after the network has changed or the app has come to the foreground. */
  quickPingTimeout: 4000,
  connectTimeout: 10_000,
  firstRetryDelay: 500,
  maxRetryDelay: 3000,
  /** Maximum retry delay while the app is in the background. */
  maxBackgroundDelay: 15_000,
  /** Minimum retry delay while the phone reports that it has no network. */
  minOfflineDelay: 6000,
}

export type Timing = typeof standardTiming
type SocketState = 'connected' | 'connecting' | 'disconnected'

/** Lowest expected upload speed, in characters per ms. While a long request is being sent, no ping gets through. */
const minUploadRate = 5

interface SocketHandlers<Event> {
  /** Called for each new connection: log in, load what was missed, then call `markConnected`. */
  onOpen: () => void
  onEvent: (event: Event) => void
  /** Called after all items of a frame have been handled. */
  onVersion?: (version: number) => void
  onState?: (state: SocketState) => void
}

/** Disconnected sockets by server. Only the first one of each server retries; the others connect when it succeeds. */
const disconnectedSockets = new Map<string, Set<{ open: () => void; retryLater: () => void }>>()

/** A WebSocket to the company server that reconnects until `close` is called. */
export class ReconnectingSocket<Event extends { event: string }> {
  private socket?: WebSocket
  private readonly disconnected
  private pendingRequests = new Map<number, (answer: SocketResponse) => void>()
  private lastId = 0
  private failures = 0
  private hasReceived = false
  /** Until this time, sent requests may still be on their way. */
  private sendingUntil = 0
  private closed = false
  private timers: Partial<Record<'retry' | 'connect' | 'ping' | 'quickPing', ReturnType<typeof setTimeout>>> =
    {}

  private readonly removeListeners = [
    onOnline(() => this.checkConnection()),
    onOffline(() => this.checkConnection()),
    onForeground(front => front && this.checkConnection()),
  ]

  constructor(
    /** An http or ws address. */
    private readonly address: string,
    private readonly timing: Timing,
    private readonly handlers: SocketHandlers<Event>,
  ) {
    const { host } = new URL(address)
    this.disconnected = disconnectedSockets.get(host) ?? new Set()
    disconnectedSockets.set(host, this.disconnected)
  }

  open() {
    if (this.closed || this.socket) return
    this.clearTimers()
    this.handlers.onState?.('connecting')
    const socket = new WebSocket(this.address.replace(/^http/, 'ws'))
    this.socket = socket
    this.sendingUntil = 0
    this.timers.connect = setTimeout(() => this.disconnect(), this.timing.connectTimeout)
    socket.onopen = () => {
      this.clearTimers()
      this.hasReceived = true
      this.timers.ping = setInterval(() => this.ping(), this.timing.pingInterval)
      this.disconnected.delete(this)
      this.handlers.onOpen()
      for (const socket of this.disconnected) socket.open()
    }
    socket.onmessage = ({ data }) => this.receive(JSON.parse(data))
    socket.onclose = () => this.disconnect()
    socket.onerror = () => {}
  }

  /** Call this when `onOpen` has finished its work. Resets the retry delay. */
  markConnected() {
    this.failures = 0
    this.handlers.onState?.('connected')
  }

  /** Sends a request. `onAnswer` runs before later events are handled, and never if the connection breaks first. */
  request(name: string, data: unknown, onAnswer: (answer: SocketResponse) => void = () => {}) {
    const request: SocketRequest = { id: ++this.lastId, name, data }
    this.pendingRequests.set(request.id, onAnswer)
    if (this.socket?.readyState !== 1) return
    const text = JSON.stringify(request)
    this.sendingUntil = Math.max(this.sendingUntil, performance.now()) + text.length / minUploadRate
    this.socket.send(text)
  }

  /** Reconnects or checks the connection after the network has changed or the app has come to the foreground. */
  private checkConnection() {
    if (!this.socket) return this.open()
    if (this.timers.quickPing) return
    this.hasReceived = false
    this.request('ping', undefined)
    this.timers.quickPing = setTimeout(() => {
      this.timers.quickPing = undefined
      if (this.isDead()) this.disconnect(true)
    }, this.timing.quickPingTimeout)
  }

  /** Disconnects, and reconnects later. */
  retry() {
    this.disconnect()
  }

  close() {
    if (this.closed) return
    this.closed = true
    this.removeListeners.forEach(stop => stop())
    this.disconnect()
  }

  private isDead = () => !this.hasReceived && performance.now() > this.sendingUntil

  private ping() {
    if (this.isDead()) return this.disconnect()
    this.hasReceived = false
    this.request('ping', undefined)
  }

  private receive({ items, version }: SocketFrame<Event>) {
    this.hasReceived = true
    for (const item of items)
      try {
        this.handle(item)
      } catch (error) {
        // The other items are handled anyway.
        console.error('line', item, error)
      }
    if (version !== undefined) this.handlers.onVersion?.(version)
  }

  private handle(item: Event | SocketResponse) {
    if ('event' in item) return this.handlers.onEvent(item)
    const onAnswer = this.pendingRequests.get(item.id)
    this.pendingRequests.delete(item.id)
    onAnswer?.(item)
  }

  /** Doesn't wait for the socket's `close` event, which takes minutes if the connection is dead. */
  private disconnect(atOnce = false) {
    this.clearTimers()
    const { socket } = this
    if (socket) {
      socket.onopen = socket.onmessage = socket.onclose = null
      this.socket = undefined
      this.pendingRequests.clear()
      socket.close()
      this.handlers.onState?.('disconnected')
    }
    if (this.closed) return this.stopRetrying()
    this.disconnected.add(this)
    if (atOnce) this.open()
    else if (this.isRetrying()) this.retryLater()
  }

  private isRetrying = () => this.disconnected.values().next().value === this

  retryLater() {
    const maxDelay = isForeground() ? this.timing.maxRetryDelay : this.timing.maxBackgroundDelay
    const delay =
      Math.min(this.timing.firstRetryDelay * 2 ** this.failures++, maxDelay) * (0.5 + Math.random() / 2)
    const minDelay = hasNetwork() ? 0 : this.timing.minOfflineDelay
    this.timers.retry = setTimeout(() => this.open(), Math.max(delay, minDelay))
  }

  /** Lets the next disconnected socket retry instead. */
  private stopRetrying() {
    const wasFirst = this.isRetrying()
    this.disconnected.delete(this)
    if (wasFirst) this.disconnected.values().next().value?.retryLater()
  }

  private clearTimers() {
    Object.values(this.timers).forEach(clearTimeout)
    this.timers = {}
  }
}
