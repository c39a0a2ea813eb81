import { administrator } from '../../src/api/records/chat'
import type { UserProfile } from '../../src/chat/client/types'
import type { SessionUser } from '../../src/api/records/session'
import { parseUserCode } from '../../src/app/people/organization'
import type { People } from '../people'

const freshFor = 30_000

/** How the people of the companies appear in the chat. */
export class Profiles {
  private readonly known = new Map<string, { profile: UserProfile; until: number }>()

  constructor(
    private readonly people: People,
    private readonly now: () => number,
  ) {}

  find(userID: string): UserProfile | undefined {
    if (userID === administrator) return { userID, nick: '通知消息', avatar: '' }
    const held = this.held(userID)
    if (held) return held
    const user = this.people.byCode(userID)
    return user && this.keep(user)
  }

  private held(userID: string) {
    const held = this.known.get(userID)
    return held && held.until > this.now() ? held.profile : undefined
  }

  /** Reads those together that are asked for next: one by one, thousands took 300 ms. */
  prepare(userIDs: string[]) {
    const missing = userIDs.filter(userID => !this.held(userID))
    if (missing.length < 2) return
    for (const user of this.people.users(missing.map(userID => parseUserCode(userID).userId))) this.keep(user)
  }

  private keep({ userCode: userID, nickName, avatar }: SessionUser) {
    const profile = { userID, nick: nickName, avatar }
    this.known.set(userID, { profile, until: this.now() + freshFor })
    return profile
  }

  /** Something of them has changed. */
  forget = (userID: string) => void this.known.delete(userID)

  /** Who has left still has a profile, for what they wrote, but can neither write nor be written to. */
  isHere = (userID: string) => this.people.isActive(userID)

  /** Those of them who have not left, each once. */
  present = (userIDs: string[]) => this.people.activeCodes(userIDs)

  /** Also for someone who has left since. */
  of(userID: string): UserProfile {
    return this.find(userID) ?? { userID, nick: '', avatar: '' }
  }
}
