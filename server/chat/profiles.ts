import { administrator } from '../../src/api/records/chat'
import type { UserProfile } from '../../src/chat/client/types'
import type { SessionUser } from '../../src/api/records/session'
import { parseUserCode } from '../../src/app/people/organization'
import type { People } from '../people'

const cacheDuration = 30_000

export class Profiles {
  private readonly cache = new Map<string, { profile: UserProfile; expiresAt: number }>()

  constructor(
    private readonly people: People,
    private readonly now: () => number,
  ) {}

  find(userID: string): UserProfile | undefined {
    if (userID === administrator) return { userID, nick: '通知消息', avatar: '' }
    const cached = this.cachedProfile(userID)
    if (cached) return cached
    const user = this.people.byCode(userID)
    return user && this.addToCache(user)
  }

  private cachedProfile(userID: string) {
    const cached = this.cache.get(userID)
    return cached && cached.expiresAt > this.now() ? cached.profile : undefined
  }

  /** Caches profiles for the next look-ups. Reading thousands one by one took 300 ms. */
  preload(userIDs: string[]) {
    const missing = userIDs.filter(userID => !this.cachedProfile(userID))
    if (missing.length < 2) return
    for (const user of this.people.users(missing.map(userID => parseUserCode(userID).userId)))
      this.addToCache(user)
  }

  private addToCache({ userCode: userID, nickName, avatar }: SessionUser) {
    const profile = { userID, nick: nickName, avatar }
    this.cache.set(userID, { profile, expiresAt: this.now() + cacheDuration })
    return profile
  }

  invalidate = (userID: string) => void this.cache.delete(userID)

  /** People who have left the company keep a profile for old messages, but can't send or receive new ones. */
  isActive = (userID: string) => this.people.isActive(userID)

  /** Leaves out duplicates and people who have left the company. */
  activeCodes = (userIDs: string[]) => this.people.activeCodes(userIDs)

  /** Returns an empty profile for unknown accounts. */
  of(userID: string): UserProfile {
    return this.find(userID) ?? { userID, nick: '', avatar: '' }
  }
}
