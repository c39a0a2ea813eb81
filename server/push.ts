import { randomUUID } from 'node:crypto'
import type { WebSocket } from 'ws'
import { pushAlias, type NoticeExtras, type PushNotice } from '../src/api/records/push'
import type { LineAnswer } from '../src/platform/line'

/** Notices wait so long (ms) for a phone that has lost its connection. */
const keptFor = 10 * 60_000
/** Characters of a message's text in its notice. */
const longestText = 200

/** Sends one item in the form of `LineFrame`. */
export const tell = (phone: WebSocket, item: PushNotice | LineAnswer) =>
  phone.send(JSON.stringify({ items: [item] }))

/** The phones that can be reached, by the alias of whoever is signed in there. */
export class PushService {
  private readonly phones = new Map<string, Set<WebSocket>>()
  /** What no phone has confirmed, by alias: of each conversation the newest notice. */
  private readonly kept = new Map<string, Map<string, { notice: PushNotice; until: number }>>()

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
    const kept = this.kept.get(alias) ?? new Map()
    this.kept.set(alias, kept.set(notice.extras, { notice, until: this.now() + keptFor }))
    this.phones.get(alias)?.forEach(phone => tell(phone, notice))
  }

  confirm(alias: string, messageID: string) {
    const kept = this.kept.get(alias)
    kept?.forEach(({ notice }, key) => notice.messageID === messageID && kept.delete(key))
  }

  join(alias: string, phone: WebSocket) {
    const phones = this.phones.get(alias) ?? new Set()
    this.phones.set(alias, phones.add(phone))
    phone.on('close', () => phones.delete(phone))
    const kept = this.kept.get(alias)
    kept?.forEach(({ notice, until }, key) => (until > this.now() ? tell(phone, notice) : kept.delete(key)))
  }
}
