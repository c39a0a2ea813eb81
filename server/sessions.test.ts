import { expect, it } from 'vitest'
import { openCompany } from './testing'

const day = 24 * 3600_000

async function start() {
  let time = Date.now()
  const company = await openCompany({ now: () => time })
  const isOpen = async (token: string) => (await company.withToken(token).get('/getInfo')).code === 1000
  return { ...company, isOpen, wait: (ms: number) => (time += ms) }
}

it('ends a session 30 days after its last use, or when its user signs out', async () => {
  const { as, isOpen, wait, services } = await start()
  const { token } = as('chenyn')
  for (const days of [20, 20, 29.9]) {
    wait(days * day)
    expect(await isOpen(token)).toBe(true)
  }
  wait(30 * day)
  expect(await isOpen(token)).toBe(false)

  const [phone, tablet] = [as('chenyn'), as('chenyn')]
  let isConnected = true
  const { sessionId } = (await phone.get('/getInfo')).data
  services.sessions.onEnd(sessionId, () => (isConnected = false))
  // The phone may end the session later, when it has no token any more.
  expect((await as().del(`/session/${sessionId}`)).code).toBe(1000)
  expect([await isOpen(phone.token), await isOpen(tablet.token), isConnected]).toEqual([false, true, false])
})

it('ends the old session with the first use of the new one, after a switch to another company', async () => {
  const { as, isOpen, services } = await start()
  const lin = as('linxm')
  const { companyId } = services.people.byUserName('linxm.hc')
  const switchCompany = async () => (await lin.post('/switchCompany', { companyId })).data as string
  const [lost, arrived] = [await switchCompany(), await switchCompany()]
  expect(await isOpen(lin.token)).toBe(true)
  expect([await isOpen(arrived), await isOpen(lin.token), await isOpen(lost)]).toEqual([true, false, true])
})

it('keeps users signed in while nothing can be saved', async () => {
  const { as, wait, services } = await start()
  const { token } = as('chenyn')
  wait(day)
  services.db.exec('pragma query_only = on')
  expect(services.sessions.userIdOf(token)).toBeDefined()
})

it('ends old sessions of guests when there are too many, but no others', async () => {
  const { as, isOpen, services } = await start()
  const { sessions, people, db } = services
  const { userId } = people.byUserName('lusq')
  const [colleague, guest] = [as('chenyn').token, sessions.startForGuest(userId)]
  // As if 100,000 others had signed in since.
  db.exec(
    `insert into sessions (rowid, hash, user, expires) values (100010, 'x', 'x', ${services.now() + day})`,
  )
  const newest = sessions.startForGuest(userId)
  expect([await isOpen(colleague), await isOpen(guest), await isOpen(newest)]).toEqual([true, false, true])
})
