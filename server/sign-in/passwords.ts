import { createHash, randomBytes, scrypt, scryptSync, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import type { People } from '../people'
import type { Sessions } from '../sessions'
import { runInQueue } from '../queues'
import { decryptPassword } from './passwordKey'

const length = 32
const newSalt = () => randomBytes(16).toString('hex')
const stored = (salt: string, key: Buffer) => `${salt}:${key.toString('hex')}`

/** Holds up everything for 50 ms: only before the server listens. */
export const hashPasswordSync = (password: string, salt = newSalt()) =>
  stored(salt, scryptSync(password, salt, length))

/** Takes as long as `hashAtOnce`. */
export const verifyPasswordSync = (password: string, hashed: string) =>
  hashPasswordSync(password, hashed.split(':')[0]) === hashed

const derive = promisify<string, string, number, Buffer>(scrypt)

let count = 0
/** Two passwords at a time and one of a guest, each on a thread: the fourth reads the files that people open. */
const nextLane = () => `password ${++count % 2}`
/** Anybody can try these without a captcha: nobody else waits for them. */
const guestLane = 'password of a guest'

export function hashPassword(password: string) {
  const salt = newSalt()
  return runInQueue(nextLane(), async () => stored(salt, await derive(password, salt, length)))
}

/** For accounts that don't exist: the answer takes as long as for those that do. */
const nobodys = stored(newSalt(), randomBytes(length))

async function isRight(typed: string | undefined, expected: string) {
  const [salt] = expected.split(':')
  const given = stored(salt, await derive(typed ?? '', salt, length))
  return typed !== undefined && timingSafeEqual(Buffer.from(given), Buffer.from(expected))
}

/** Checks a password as the sign-in page encrypts it. */
export const verifyPassword = (encrypted: string, expected = nobodys) =>
  runInQueue(nextLane(), async () => isRight(await decryptPassword(encrypted), expected))

/** Of the last one that was right. All readers of a shared page send the same: hundreds at once need not wait. */
let knownOfGuests = ''

/** Checks a guest's password, which comes as it is. */
export async function verifyGuestPassword(password: string, expected = nobodys) {
  const digest = createHash('sha256').update(`${expected} ${password}`).digest('hex')
  if (digest === knownOfGuests) return true
  const fits = await runInQueue(guestLane, () => isRight(password, expected))
  if (fits) knownOfGuests = digest
  return fits
}

/** Whoever signed in with the former password has to sign in again, in every company. */
export function changePassword(
  { people, sessions }: { people: People; sessions: Sessions },
  personId: string,
  hashed: string,
) {
  people.persons.change(personId, { password: hashed })
  for (const { id } of people.accountsOf(personId)) sessions.endAllOf(id)
}
