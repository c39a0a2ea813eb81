import { Refused } from './refused'

interface Limit {
  max: number
  /** In ms. */
  window: number
}

const minute = 60_000

/** Rate limits, against guessing and bulk requests. */
export const limits = {
  /** Per person and IP address. */
  password: { max: 10, window: 10 * minute },
  /** Per person, from all addresses. High, since it locks out that person too. */
  passwordAnywhere: { max: 200, window: 10 * minute },
  smsCode: { max: 5, window: 10 * minute },
  /** The app also waits a minute before it offers another code. */
  smsSent: { max: 1, window: minute },
  /** Per user. For searches by phone number, which find people of all companies. */
  phoneNumbers: { max: 300, window: 5 * minute },
  /** Per IP address, which a whole office may share. */
  companies: { max: 300, window: 5 * minute },
} satisfies Record<string, Limit>

/** Expired counters are only removed when there are more counters than this. */
const cleanupThreshold = 10_000

export class RateLimiter {
  private readonly counters = new Map<string, { count: number; expiresAt: number }>()
  private nextCleanup = cleanupThreshold

  constructor(private readonly now: () => number) {}

  /** Counts an attempt, and refuses it if the limit is reached. */
  count(action: keyof typeof limits, client: string) {
    const now = this.now()
    if (this.counters.size > this.nextCleanup) {
      this.counters.forEach(({ expiresAt }, key) => expiresAt <= now && this.counters.delete(key))
      // The next cleanup waits until the number of counters has doubled: an attacker may have made up 60,000 names,
      // and checking them at each attempt would take 3 ms.
      this.nextCleanup = Math.max(cleanupThreshold, 2 * this.counters.size)
    }
    const key = `${action} ${client}`
    const existing = this.counters.get(key)
    const counter =
      existing && existing.expiresAt > now ? existing : { count: 0, expiresAt: now + limits[action].window }
    if (counter.count >= limits[action].max) {
      const seconds = Math.ceil((counter.expiresAt - now) / 1000)
      throw new Refused(
        `操作过于频繁，请${seconds > 60 ? `${Math.ceil(seconds / 60)}分钟` : `${seconds}秒`}后再试`,
      )
    }
    this.counters.set(key, { ...counter, count: counter.count + 1 })
  }

  /** Call this after a successful attempt. */
  reset = (action: keyof typeof limits, client: string) => this.counters.delete(`${action} ${client}`)
}
