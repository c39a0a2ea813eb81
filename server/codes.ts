import { randomBytes } from 'node:crypto'

const lifetime = 60_000

/** Short-lived codes for one use, for addresses that must not carry the session's token. */
export class Codes {
  private readonly open = new Map<string, { value: unknown; until: number }>()

  constructor(private readonly now: () => number) {}

  /** A code that leads back to the value once. */
  give(value: unknown) {
    for (const [code, { until }] of this.open) if (until <= this.now()) this.open.delete(code)
    const code = randomBytes(24).toString('base64url')
    this.open.set(code, { value, until: this.now() + lifetime })
    return code
  }

  take<T>(code = '') {
    const given = this.open.get(code)
    this.open.delete(code)
    return given && given.until > this.now() ? (given.value as T) : undefined
  }
}
