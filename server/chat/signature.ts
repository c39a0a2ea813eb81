import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'

const lifetime = 7 * 24 * 3600_000

/** This server's own secret: made once, kept beside the database and not in it. */
export function readSecret(file?: string) {
  if (!file) return randomBytes(32).toString('hex')
  if (!existsSync(file)) writeFileSync(file, randomBytes(32).toString('hex'), { mode: 0o600 })
  return readFileSync(file, 'utf8')
}

/** The chat account of a user: whoever shows such a signature is that user, until it runs out. */
export class Signatures {
  constructor(
    private readonly secret: string,
    private readonly now: () => number,
  ) {}

  signUser(userCode: string, expires = this.now() + lifetime) {
    return `${expires}.${this.sum(userCode, expires)}`
  }

  check(userCode: string, signature: string): 'valid' | 'expired' | 'wrong' {
    const [expires, sum = ''] = signature.split('.')
    const expected = Buffer.from(this.sum(userCode, Number(expires)))
    const given = Buffer.from(sum)
    if (given.length !== expected.length || !timingSafeEqual(given, expected)) return 'wrong'
    return Number(expires) > this.now() ? 'valid' : 'expired'
  }

  private sum(userCode: string, expires: number) {
    return createHmac('sha256', this.secret).update(`${expires}\n${userCode}`).digest('base64url')
  }
}
