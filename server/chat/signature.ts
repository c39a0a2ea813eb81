import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'

/** Returns the secret key in `file`, which is created if missing. Without `file`, returns a new key. */
export function readSecret(file?: string) {
  if (!file) return randomBytes(32).toString('hex')
  // A full disk or a power failure can leave a file that is empty or full of zeros. With such a key, anybody could sign
  // for anybody.
  if (!existsSync(file) || !/\w/.test(readFileSync(file, 'utf8')))
    writeFileSync(file, randomBytes(32).toString('hex'), { mode: 0o600 })
  return readFileSync(file, 'utf8')
}

/** Signatures with which phones log in to the chat. They are valid as long as the session. */
export class Signatures {
  constructor(private readonly secret: string) {}

  sign = (userCode: string, session: string) => `${session}.${this.digest(userCode, session)}`

  /** Returns the session id, or nothing if the signature isn't valid for this user. */
  sessionOf(userCode: string, signature: string) {
    const [session, digest = ''] = signature.split('.')
    const expected = Buffer.from(this.digest(userCode, session))
    const received = Buffer.from(digest)
    return received.length === expected.length && timingSafeEqual(received, expected) ? session : undefined
  }

  private digest(userCode: string, session: string) {
    return createHmac('sha256', this.secret).update(`${session}\n${userCode}`).digest('base64url')
  }
}
