import { Refused } from './refused'

/** How often something may be tried within a time, by the `Tries` of the same key. */
interface Limit {
  most: number
  /** Milliseconds. */
  within: number
}

const minute = 60_000

/** What slows down those who guess, or ask too often. */
export const limits = {
  /** For an account from one address. */
  password: { most: 10, within: 10 * minute },
  /** For an account from anywhere. Its owner is locked out too, so somebody has to try hard. */
  passwordAnywhere: { most: 200, within: 10 * minute },
  smsCode: { most: 5, within: 10 * minute },
  /** The phone counts the same minute down before it offers another code. */
  smsSent: { most: 1, within: minute },
  /** By one user: colleagues and customers are looked up one by one. */
  phoneNumbers: { most: 300, within: 5 * minute },
  /** Of one address: a whole office may stand behind it. */
  companies: { most: 300, within: 5 * minute },
} satisfies Record<string, Limit>

const mostKept = 10_000

/** Counts what people try. */
export class Tries {
  private readonly kept = new Map<string, { count: number; until: number }>()
  private full = mostKept

  constructor(private readonly now: () => number) {}

  /** Counts one more try, and refuses it when there have been too many. */
  count(what: keyof typeof limits, whose: string) {
    const now = this.now()
    if (this.kept.size > this.full) {
      this.kept.forEach(({ until }, key) => until <= now && this.kept.delete(key))
      // To look through a stranger's 60,000 made-up names takes 3 ms: too long for every try.
      this.full = Math.max(mostKept, 2 * this.kept.size)
    }
    const key = `${what} ${whose}`
    const held = this.kept.get(key)
    const tries = held && held.until > now ? held : { count: 0, until: now + limits[what].within }
    if (tries.count >= limits[what].most) {
      const seconds = Math.ceil((tries.until - now) / 1000)
      throw new Refused(
        `操作过于频繁，请${seconds > 60 ? `${Math.ceil(seconds / 60)}分钟` : `${seconds}秒`}后再试`,
      )
    }
    this.kept.set(key, { ...tries, count: tries.count + 1 })
  }

  /** It was right: what came before counts no more. */
  forget = (what: keyof typeof limits, whose: string) => this.kept.delete(`${what} ${whose}`)
}
