import { randomUUID } from 'node:crypto'
import type { WebSocket } from 'ws'
import {
  noticeConversation,
  noticePlace,
  pushAlias,
  type NoticeExtras,
  type PushNotice,
} from '../src/api/records/push'
import type { SocketResponse } from '../src/platform/reconnectingSocket'

/** How long a notice waits for a phone that has lost its connection, in ms. */
const noticeLifetime = 10 * 60_000
/** Maximum length of a notice's title and text, in characters. */
const maxTextLength = 200

/** Sends one item, wrapped as phones expect it (`SocketFrame` in src/platform/reconnectingSocket.ts). */
export const sendItem = (phone: WebSocket, item: PushNotice | SocketResponse) =>
  phone.send(JSON.stringify({ items: [item] }))

interface PendingNotice {
  notice: PushNotice
  extras: NoticeExtras
  expiresAt: number
}

/** Sends push notifications to connected phones. An alias identifies the user who is signed in on a phone. */
export class PushService {
  private readonly phones = new Map<string, Set<WebSocket>>()
  /**
   * Unconfirmed notices by alias, oldest first. Aliases are sorted by their latest notice, so that `dropExpired` can
   * stop early.
   */
  private readonly pending = new Map<string, PendingNotice[]>()

  constructor(private readonly now: () => number) {}

  /** Announces a message or a call on the user's phones. */
  send(userCode: string, { title, text, ...extras }: { title: string; text: string } & NoticeExtras) {
    const alias = pushAlias(userCode)
    const notice: PushNotice = {
      event: 'notice',
      messageID: randomUUID(),
      title: title.slice(0, maxTextLength),
      text: text.slice(0, maxTextLength),
      extras: JSON.stringify(extras),
    }
    this.dropExpired()
    const waiting = this.pendingFor(alias)
    this.pending.delete(alias)
    this.pending.set(alias, [...waiting, { notice, extras, expiresAt: this.now() + noticeLifetime }])
    this.phones.get(alias)?.forEach(phone => sendItem(phone, notice))
  }

  private pendingFor = (alias: string) =>
    (this.pending.get(alias) ?? []).filter(({ expiresAt }) => expiresAt > this.now())

  /** Drops expired notices of all users, since some phones never reconnect. */
  private dropExpired() {
    for (const [alias, notices] of this.pending) {
      if (notices.at(-1)!.expiresAt > this.now()) return
      this.pending.delete(alias)
    }
  }

  /** Removes a notice that a phone has received, and earlier ones that it replaces on the phone (`noticePlace`). */
  confirm(alias: string, messageID: string) {
    const notices = this.pending.get(alias) ?? []
    const confirmedIndex = notices.findIndex(({ notice }) => notice.messageID === messageID)
    if (confirmedIndex < 0) return
    const place = noticePlace(notices[confirmedIndex].extras)
    this.dropWhere(alias, ({ extras }, index) => index <= confirmedIndex && noticePlace(extras) === place)
  }

  /** Removes the notice of a recalled message. */
  recall(message: NoticeExtras) {
    const { conversationType, from, to } = message
    for (const alias of this.pending.keys())
      this.dropWhere(alias, ({ extras }) =>
        // Older versions of the app don't name the message. Then all notices of its sender in this chat are removed,
        // except those of calls.
        extras.message || extras.isCall
          ? extras.message === message.message
          : extras.conversationType === conversationType && extras.from === from && extras.to === to,
      )
  }

  /** Removes the notices of a conversation that was read on another device. */
  dropConversation(userCode: string, conversationID: string) {
    this.dropWhere(pushAlias(userCode), ({ extras }) => noticeConversation(extras) === conversationID)
  }

  private dropWhere(alias: string, shouldDrop: (pendingNotice: PendingNotice, index: number) => boolean) {
    const remaining = (this.pending.get(alias) ?? []).filter((kept, index) => !shouldDrop(kept, index))
    if (remaining.length) this.pending.set(alias, remaining)
    else this.pending.delete(alias)
  }

  addPhone(alias: string, phone: WebSocket) {
    const phones = this.phones.get(alias) ?? new Set()
    this.phones.set(alias, phones.add(phone))
    phone.on('close', () => phones.delete(phone))
    const newestNotices = new Map(
      this.pendingFor(alias).map(({ notice, extras }) => [noticePlace(extras), notice]),
    )
    newestNotices.forEach(notice => sendItem(phone, notice))
  }
}
