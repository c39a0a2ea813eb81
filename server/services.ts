import { chmodSync, existsSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'libsql'
import type { SessionUser } from '../src/api/records/session'
import { Access } from './access'
import { JobQueue } from './storage/jobQueue'
import type { Base } from './base'
import { OneTimeCodes } from './oneTimeCodes'
import { Calls } from './chat/calls'
import { Chat } from './chat/chat'
import { readSecret } from './chat/signature'
import { People } from './people'
import { indexingJob } from './storage/peopleIndex'
import { PushService } from './push'
import { runIndexingJob } from './storage/records'
import { StoredResponses, type IdempotentRequest } from './http/idempotency'
import { Search } from './search'
import { replaceSamplePassword, seedPeople } from './seed/people'
import { Sessions } from './sessions'
import { samplePassword, settings as defaults, type Settings } from './settings'
import { Migrations } from './storage/migrations'
import { RateLimiter } from './http/rateLimiter'

export interface Services extends Base {
  settings: Settings
  jobQueue: JobQueue
  people: People
  /** Permissions. Each domain adds those for its records with `access.add`. */
  access: Access
  /** Each domain makes its records searchable with `search.add`. */
  search: Search
  sessions: Sessions
  storedResponses: StoredResponses
  oneTimeCodes: OneTimeCodes
  rateLimiter: RateLimiter
  /** The chat service. `chat.notify` sends a business notice into a conversation. */
  chat: Chat
  calls: Calls
  push: PushService
  filesFolder: string
  migrations: Migrations<Services>
}

/**
 * Returns a function that creates a domain on its first use, and only once, since domains register permissions and
 * handlers.
 */
export function defineDomain<Domain>(build: (services: Services) => Domain) {
  const domains = new WeakMap<Services, Domain>()
  return (services: Services) => {
    const created = domains.get(services) ?? build(services)
    domains.set(services, created)
    return created
  }
}

/**
 * Returns services for creating samples, with a clock of their own. Nobody is notified, and domains register nothing
 * with the real services.
 */
export const forSamples = (services: Services, now = services.now): Services => ({
  ...services,
  now,
  chat: Object.assign(Object.create(services.chat) as Chat, { notify() {}, write() {} }),
  people: Object.assign(Object.create(services.people) as People, { onLeave() {} }),
  access: new Access(),
  search: new Search({ people: services.people, now }),
  jobQueue: new JobQueue(services.db, services.now),
})

/** Variables that middleware sets for the routes. */
export interface RouteEnv {
  Variables: {
    user: SessionUser
    token: string
    services: Services
    /** Only set if the request has an idempotency key. */
    request?: IdempotentRequest
  }
}

/** Keeps other accounts of this machine from reading messages and uploads. */
function restrictAccess(databasePath: string, filesFolder: string) {
  chmodSync(filesFolder, 0o700)
  writeFileSync(databasePath, '', { flag: 'a' })
  for (const file of [databasePath, `${databasePath}-wal`, `${databasePath}-shm`])
    if (existsSync(file)) chmodSync(file, 0o600)
}

/** Opens the server's database, or a new one in memory for tests. */
export function openServices({
  settings = defaults,
  isInMemory = false,
  now = Date.now,
}: { settings?: Settings; isInMemory?: boolean; now?: () => number } = {}): Services {
  const filesFolder = isInMemory ? mkdtempSync(join(tmpdir(), 'files-')) : join(settings.dataFolder, 'files')
  mkdirSync(filesFolder, { recursive: true })
  const databasePath = join(settings.dataFolder, 'company.db')
  if (!isInMemory) restrictAccess(databasePath, filesFolder)
  const db = new Database(isInMemory ? ':memory:' : databasePath)
  // With `synchronous = full` a power cut loses nothing that was confirmed to a phone.
  db.exec('pragma journal_mode = wal; pragma synchronous = full; pragma busy_timeout = 5000')
  const people = new People({ db })
  const sessions = new Sessions({ db, now })
  const migrations = new Migrations<Services>(db, people)
  if (!people.companies.count()) seedPeople(people, settings.password)
  // The sample people may still have the default password.
  else if (settings.password !== samplePassword)
    replaceSamplePassword({ people, sessions }, settings.password)
  const secret = readSecret(isInMemory ? undefined : join(settings.dataFolder, 'chat.secret'))
  const push = new PushService(now)
  const jobQueue = new JobQueue(db, now)
  jobQueue.on(indexingJob, job => runIndexingJob(db, job))
  const chat = new Chat({ db, people, sessions, push, jobQueue, now }, secret)
  const oneTimeCodes = new OneTimeCodes({ db, now })
  const access = new Access()
  const search = new Search({ people, now })
  const rateLimiter = new RateLimiter(now)
  return {
    db,
    settings,
    now,
    jobQueue,
    people,
    access,
    search,
    sessions,
    storedResponses: new StoredResponses({ db, now }),
    oneTimeCodes,
    rateLimiter,
    chat,
    calls: new Calls(chat, push),
    push,
    filesFolder,
    migrations,
  }
}
