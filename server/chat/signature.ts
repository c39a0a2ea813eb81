import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'

/** This server's own secret: made once, kept beside the database and not in it. */
export function readSecret(file?: string) {
  if (!file) return randomBytes(32).toString('hex')
  if (!existsSync(file)) writeFileSync(file, randomBytes(32).toString('hex'), { mode: 0o600 })
  return readFileSync(file, 'utf8')
}

/** The chat account of a user: whoever shows such a signature is that user, for as long as the session lasts. */
export class Signatures {
  constructor(private readonly secret: string) {}

  sign = (userCode: string, session: string) => `${session}.${this.sum(userCode, session)}`

  /** The session that the signature was given to, or nothing when it is not this user's. */
  sessionOf(userCode: string, signature: string) {
    const [session, sum = ''] = signature.split('.')
    const expected = Buffer.from(this.sum(userCode, session))
    const given = Buffer.from(sum)
    return given.length === expected.length && timingSafeEqual(given, expected) ? session : undefined
  }

  private sum(userCode: string, session: string) {
    return createHmac('sha256', this.secret).update(`${session}\n${userCode}`).digest('base64url')
  }
}
