import { createHash, randomBytes, scrypt, scryptSync, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import type { People } from '../people'
import type { Sessions } from '../sessions'
import { runInQueue } from '../queues'
import { decryptPassword } from './passwordKey'

const hashLength = 32
const newSalt = () => randomBytes(16).toString('hex')
const toStoredHash = (salt: string, key: Buffer) => `${salt}:${key.toString('hex')}`

/** Blocks the server for 50 ms, so it may only be used before the server listens. */
export const hashPasswordSync = (password: string, salt = newSalt()) =>
  toStoredHash(salt, scryptSync(password, salt, hashLength))

/** Blocks the server for 50 ms. */
export const verifyPasswordSync = (password: string, hashed: string) =>
  hashPasswordSync(password, hashed.split(':')[0]) === hashed

const derive = promisify<string, string, number, Buffer>(scrypt)

let hashCount = 0
/**
 * Returns one of two queues. Guests (readers of shared pages) have a third, so one of the four threads of Node's pool
 * stays free for reading files.
 */
const nextQueue = () => `password ${++hashCount % 2}`
/** Guests can try passwords without a captcha, so they have a queue of their own. */
const guestQueue = 'password of a guest'

export function hashPassword(password: string) {
  const salt = newSalt()
  return runInQueue(nextQueue(), async () => toStoredHash(salt, await derive(password, salt, hashLength)))
}

/** For unknown accounts, so that the response takes as long as for others. */
const dummyHash = toStoredHash(newSalt(), randomBytes(hashLength))

async function matches(typed: string | undefined, expected: string) {
  const [salt] = expected.split(':')
  const actual = toStoredHash(salt, await derive(typed ?? '', salt, hashLength))
  return typed !== undefined && timingSafeEqual(Buffer.from(actual), Buffer.from(expected))
}

/** Checks a password that the sign-in page has encrypted. */
export const verifyPassword = (encrypted: string, expected = dummyHash) =>
  runInQueue(nextQueue(), async () => matches(await decryptPassword(encrypted), expected))

/**
 * Digest of the last correct password. All readers of a shared page send the same one, so most needn't wait for a
 * hash.
 */
let lastGuestDigest = ''

/** Checks a guest's password, which is not encrypted. */
export async function verifyGuestPassword(password: string, expected = dummyHash) {
  const digest = createHash('sha256').update(`${expected} ${password}`).digest('hex')
  if (digest === lastGuestDigest) return true
  const isCorrect = await runInQueue(guestQueue, () => matches(password, expected))
  if (isCorrect) lastGuestDigest = digest
  return isCorrect
}

/** Also ends all sessions of the person, in every company. */
export function changePassword(
  { people, sessions }: { people: People; sessions: Sessions },
  personId: string,
  hashed: string,
) {
  people.persons.change(personId, { password: hashed })
  for (const { id } of people.accountsOf(personId)) sessions.endAllOf(id)
}
