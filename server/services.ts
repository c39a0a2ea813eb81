import { chmodSync, existsSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'libsql'
import type { SessionUser } from '../src/api/records/session'
import { Access } from './access'
import { Agenda } from './agenda'
import type { Base } from './base'
import { Codes } from './codes'
import { Calls } from './chat/calls'
import { Chat } from './chat/chat'
import { readSecret } from './chat/signature'
import { People } from './people'
import { leftToList } from './peopleLists'
import { PushService } from './push'
import { listPeople } from './records'
import { Repeats, type Marked } from './repeats'
import { Search } from './search'
import { replaceSamplePassword, seedPeople } from './seed/people'
import { Sessions } from './sessions'
import { samplePassword, settings as defaults, type Settings } from './settings'
import { Steps } from './steps'
import { Tries } from './tries'

/** What the modules of the server work with. */
export interface Services extends Base {
  settings: Settings
  /** What happens by itself when its time has come. */
  agenda: Agenda
  people: People
  /** Each domain says once who may read and change its records: `access.add`. */
  access: Access
  /** Each domain says how its records are found by the words of a question: `search.add`. */
  search: Search
  sessions: Sessions
  /** `change` keeps its answers there. */
  repeats: Repeats
  /** Proofs for one use. */
  codes: Codes
  /** Slows down those who guess. */
  tries: Tries
  /** The chat service. `chat.notify` puts a business notice into a conversation. */
  chat: Chat
  /** The calls that people make in it. */
  calls: Calls
  /** Has phones announce what reaches their people. */
  push: PushService
  /** Folder of the uploaded files. */
  files: string
  /** What the domains bring to the database. */
  steps: Steps<Services>
}

/**
 * Builds a domain when it is first asked for, and once for the same services: what it registers there, such as rights,
 * stands once.
 */
export function domain<Domain>(build: (services: Services) => Domain) {
  const built = new WeakMap<Services, Domain>()
  return (services: Services) => {
    const known = built.get(services) ?? build(services)
    built.set(services, known)
    return known
  }
}

/**
 * The same company for samples, at a time of their own: what domains register there counts for nobody else, and nobody
 * is told of anything.
 */
export const forSamples = (services: Services, now = services.now): Services => ({
  ...services,
  now,
  chat: Object.assign(Object.create(services.chat) as Chat, { notify() {}, write() {} }),
  people: Object.assign(Object.create(services.people) as People, { onLeave() {} }),
  access: new Access(),
  search: new Search({ people: services.people, now }),
  agenda: new Agenda(services.db, services.now),
})

/** What a route knows of its caller, and `change` of the request. */
export interface CompanyEnv {
  Variables: {
    user: SessionUser
    token: string
    services: Services
    /** What a repetition has in common with the first request, if the phone has marked it. */
    request?: Marked
  }
}

/** What people write and upload is for no other account of this machine. */
function keepPrivate(database: string, files: string) {
  chmodSync(files, 0o700)
  writeFileSync(database, '', { flag: 'a' })
  for (const file of [database, `${database}-wal`, `${database}-shm`])
    if (existsSync(file)) chmodSync(file, 0o600)
}

/** Opens the company's database; with `memory` it is new and leaves nothing behind, for tests. */
export function openServices({
  settings = defaults,
  memory = false,
  now = Date.now,
}: { settings?: Settings; memory?: boolean; now?: () => number } = {}): Services {
  const files = memory ? mkdtempSync(join(tmpdir(), 'files-')) : join(settings.data, 'files')
  mkdirSync(files, { recursive: true })
  const database = join(settings.data, 'company.db')
  if (!memory) keepPrivate(database, files)
  const db = new Database(memory ? ':memory:' : database)
  // What was acknowledged lies on the disk: a power cut takes nothing that a phone believes to be saved.
  db.exec('pragma journal_mode = wal; pragma synchronous = full; pragma busy_timeout = 5000')
  const people = new People({ db })
  const sessions = new Sessions({ db, now })
  const steps = new Steps<Services>(db, people)
  if (!people.companies.count()) seedPeople(people, settings.password)
  // The database may be older than the setting.
  else if (settings.password !== samplePassword)
    replaceSamplePassword({ people, sessions }, settings.password)
  const secret = readSecret(memory ? undefined : join(settings.data, 'chat.secret'))
  const push = new PushService(now)
  const agenda = new Agenda(db, now)
  agenda.on(leftToList, left => listPeople(db, left))
  const chat = new Chat({ db, people, sessions, push, agenda, now }, secret)
  const codes = new Codes({ db, now })
  const access = new Access()
  const search = new Search({ people, now })
  const tries = new Tries(now)
  return {
    db,
    settings,
    now,
    agenda,
    people,
    access,
    search,
    sessions,
    repeats: new Repeats({ db, now }),
    codes,
    tries,
    chat,
    calls: new Calls(chat, push),
    push,
    files,
    steps,
  }
}
