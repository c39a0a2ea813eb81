import { randomUUID } from 'node:crypto'
import type { WebSocket } from 'ws'
import {
  noticeConversation,
  noticePlace,
  pushAlias,
  type NoticeExtras,
  type PushNotice,
} from '../src/api/records/push'
import type { LineAnswer } from '../src/platform/line'

/** Notices wait so long (ms) for a phone that has lost its connection. */
const keptFor = 10 * 60_000
/** Characters of a message's text in its notice. */
const longestText = 200

/** Sends one item in the form of `LineFrame`. */
export const tell = (phone: WebSocket, item: PushNotice | LineAnswer) =>
  phone.send(JSON.stringify({ items: [item] }))

interface Kept {
  notice: PushNotice
  about: NoticeExtras
  until: number
}

/** The phones that can be reached, by the alias of whoever is signed in there. */
export class PushService {
  private readonly phones = new Map<string, Set<WebSocket>>()
  /** What no phone has confirmed, by alias, the oldest first. Whoever got no notice for the longest time comes first. */
  private readonly kept = new Map<string, Kept[]>()

  constructor(private readonly now: () => number) {}

  /** Has someone's phones announce a message. */
  send(userCode: string, { title, text, ...about }: { title: string; text: string } & NoticeExtras) {
    const alias = pushAlias(userCode)
    const notice: PushNotice = {
      event: 'notice',
      messageID: randomUUID(),
      title: title.slice(0, longestText),
      text: text.slice(0, longestText),
      extras: JSON.stringify(about),
    }
    this.dropOutdated()
    const kept = this.waitingFor(alias)
    this.kept.delete(alias)
    this.kept.set(alias, [...kept, { notice, about, until: this.now() + keptFor }])
    this.phones.get(alias)?.forEach(phone => tell(phone, notice))
  }

  private waitingFor = (alias: string) =>
    (this.kept.get(alias) ?? []).filter(({ until }) => until > this.now())

  /** Also of those whose phones do not come back. */
  private dropOutdated() {
    for (const [alias, kept] of this.kept) {
      if (kept.at(-1)!.until > this.now()) return
      this.kept.delete(alias)
    }
  }

  /** What came before it in the same place has been followed by it. */
  confirm(alias: string, messageID: string) {
    const kept = this.kept.get(alias) ?? []
    const last = kept.findIndex(({ notice }) => notice.messageID === messageID)
    if (last < 0) return
    const place = noticePlace(kept[last].about)
    this.drop(alias, ({ about }, index) => index <= last && noticePlace(about) === place)
  }

  /** The message was recalled: nobody hears of it any more, but of what was written before it. */
  recall(message: NoticeExtras) {
    const { conversationType, from, to } = message
    for (const alias of this.kept.keys())
      this.drop(alias, ({ about }) =>
        // Phones with an older app do not say which message they announce.
        about.message
          ? about.message === message.message
          : about.conversationType === conversationType && about.from === from && about.to === to,
      )
  }

  /** The conversation was read on another device. */
  read(userCode: string, conversationID: string) {
    this.drop(pushAlias(userCode), ({ about }) => noticeConversation(about) === conversationID)
  }

  private drop(alias: string, isOver: (kept: Kept, index: number) => boolean) {
    const rest = (this.kept.get(alias) ?? []).filter((kept, index) => !isOver(kept, index))
    if (rest.length) this.kept.set(alias, rest)
    else this.kept.delete(alias)
  }

  join(alias: string, phone: WebSocket) {
    const phones = this.phones.get(alias) ?? new Set()
    this.phones.set(alias, phones.add(phone))
    phone.on('close', () => phones.delete(phone))
    const newest = new Map(this.waitingFor(alias).map(({ notice, about }) => [noticePlace(about), notice]))
    newest.forEach(notice => tell(phone, notice))
  }
}
