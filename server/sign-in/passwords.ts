import { randomBytes, scrypt, scryptSync, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import type { People } from '../people'
import type { Sessions } from '../sessions'
import { decryptPassword } from './passwordKey'

const length = 32
const newSalt = () => randomBytes(16).toString('hex')
const stored = (salt: string, key: Buffer) => `${salt}:${key.toString('hex')}`

/** Holds up everything for 50 ms: only before the server listens. */
export function hashAtOnce(password: string) {
  const salt = newSalt()
  return stored(salt, scryptSync(password, salt, length))
}

const derive = promisify<string, string, number, Buffer>(scrypt)
const lanes: Promise<unknown>[] = [Promise.resolve(), Promise.resolve()]

/** Two passwords at a time, on threads of their own: others read the files that people open. */
function inTurn<Result>(work: () => Promise<Result>) {
  const result = lanes.shift()!.then(work)
  lanes.push(result.catch(() => {}))
  return result
}

export function hashPassword(password: string) {
  const salt = newSalt()
  return inTurn(async () => stored(salt, await derive(password, salt, length)))
}

/** For accounts that don't exist: the answer takes as long as for those that do. */
const nobodys = stored(newSalt(), randomBytes(length))

/** Checks a password: as it was typed, or as the sign-in page encrypts it. */
export const passwordFits = (password: string | { encrypted: string }, expected = nobodys) =>
  inTurn(async () => {
    const typed = typeof password === 'string' ? password : await decryptPassword(password.encrypted)
    const [salt] = expected.split(':')
    const given = stored(salt, await derive(typed ?? '', salt, length))
    return typed !== undefined && timingSafeEqual(Buffer.from(given), Buffer.from(expected))
  })

/** Whoever signed in with the former password has to sign in again, in every company. */
export function changePassword(
  { people, sessions }: { people: People; sessions: Sessions },
  personId: string,
  hashed: string,
) {
  people.persons.change(personId, { password: hashed })
  for (const { id } of people.accountsOf(personId)) sessions.endAllOf(id)
}
