import { readdirSync } from 'node:fs'
import { Hono } from 'hono'
import { z } from 'zod'
import type { NoticeName } from '../../src/chat/noticeKinds'
import { TYPES } from '../../src/chat/client/types'
import type { SessionUser } from '../../src/api/records/session'
import { body, change, Refused } from '../http/responses'
import { administrator } from '../../src/api/records/chat'
import type { RouteEnv, Services } from '../services'
import { isLoopback } from '../settings'

/** People for the samples: the receiver, and a colleague who could have sent the notice. */
export interface SamplePeople {
  receiver: SessionUser
  sender: SessionUser
}

/**
 * Samples of business notices by kind, one for each variant: the `data` of a notice, or an object with its `data` and
 * `extension`. Each file in `notices/` exports some as `notices`.
 */
export type SampleNotices = (
  people: SamplePeople,
  recordOf: FindRecord,
) => Partial<Record<NoticeName, (object | string)[]>>

/** Returns the newest record of a kind for which `fits` is true. A tap on the notice opens this record. */
type FindRecord = <T>(kind: string, fits?: (record: T) => boolean) => (T & { id: string }) | undefined

const folder = new URL('../notices/', import.meta.url)
const files = readdirSync(folder).filter(file => file.endsWith('.ts'))
const sampleLists = await Promise.all(
  files.map(async file => ((await import(new URL(file, folder).href)) as { notices: SampleNotices }).notices),
)

const payloadOf = (sample: object | string) => {
  if (typeof sample === 'string') return { data: sample }
  return 'extension' in sample
    ? (sample as { data: string; extension: string })
    : { data: JSON.stringify(sample) }
}

const sendForm = z.object({
  /** A user name, or the name of a group. */
  to: z.string().default('linxm'),
  from: z.string().default(administrator),
  kind: z.string().optional(),
})

/** `npm run notices` sends sample notices in anybody's name, so this only works if nobody else can reach the server. */
export function openRoutes(services: Services) {
  const { settings, people, chat } = services
  const routes = new Hono<RouteEnv>()
  if (!isLoopback(settings) || settings.publicUrl) return routes

  const recordOf: FindRecord = <T>(kind: string, fits: (record: T) => boolean = () => true) =>
    (
      services.db
        .prepare('select id, data from records where kind = ? order by created desc limit 1000')
        .all(kind) as { id: string; data: string }[]
    )
      .map(({ id, data }) => ({ ...(JSON.parse(data) as T), id }))
      .find(fits)

  const findUser = (userName: string) => {
    const account = people.accounts.find({ where: { userName } })
    return account && people.user(account.id)
  }

  return routes.post('/development/notices', async c => {
    const { to, from, kind } = await body(c, sendForm)
    const sender = from === administrator ? undefined : findUser(from)
    if (!sender && from !== administrator) throw new Refused(`Nobody is called ${from}`)
    const receiver = findUser(to)
    const member = receiver ?? sender ?? people.byUserName('linxm')
    const group = receiver ? undefined : chat.groups.list(member.userCode).find(({ name }) => name === to)
    if (!receiver && !group) throw new Refused(`No person and no group of ${member.userName} is called ${to}`)

    const names = { receiver: member, sender: sender ?? people.byUserName('chenyn') }
    const payloads = sampleLists
      .flatMap(list => Object.entries(list(names, recordOf)))
      .filter(([description]) => !kind || description === kind)
      .flatMap(([description, samples]) => samples.map(sample => ({ description, ...payloadOf(sample) })))
    return change(c, () => {
      for (const payload of payloads)
        chat.sendCard({
          ...payload,
          from: sender?.userCode,
          to: group?.groupID ?? member.userCode,
          conversationType: group ? TYPES.GROUP : TYPES.C2C,
          isQuiet: true,
        })
      return payloads.length
    })
  })
}
