import { expect, it, vi } from 'vitest'
import { idempotencyHeader } from './idempotency'
import { openCompany } from '../testing'

it('runs a repeated request once, and repeats the first response', async () => {
  const { as, app } = await openCompany()
  const [lin, chen] = [as('linxm'), as('chenyn')]
  const item = { content: '签合同', source: 4 }
  async function add(key: string, { token } = lin, form: object = item) {
    const response = await app.request('/api/marked/key/v1/add', {
      method: 'POST',
      headers: { Authorization: token, [idempotencyHeader]: key },
      body: JSON.stringify(form),
    })
    return response.json() as Promise<{ code: number; data: string }>
  }
  const count = async (who = lin) => (await who.get('/marked/key/v1/list')).data.total

  const [first, atOnce] = await Promise.all([add('a'), add('a')])
  expect(first.code).toBe(1000)
  expect([atOnce, await add('a')]).toEqual([first, first])
  expect(await count()).toBe(1)

  await add('b')
  await add('a', chen)
  expect([await count(), await count(chen)]).toEqual([2, 1])

  expect((await add('c', lin, { ...item, content: ' ' })).code).toBe(1001)
  expect((await add('c')).code).toBe(1000)
})

it('changes the saved record when a form is edited and submitted again', async () => {
  let now = Date.now()
  const { as, app } = await openCompany({ now: () => now })
  const lin = as('linxm')
  async function save(content: string, sentAt: number, key = 'form') {
    const response = await app.request('/api/marked/key/v1/add', {
      method: 'POST',
      headers: { Authorization: lin.token, [idempotencyHeader]: `${key};${content};${sentAt}` },
      body: JSON.stringify({ content, source: 4 }),
    })
    return response.json() as Promise<{ code: number; data: string }>
  }
  const contents = async () =>
    (await lin.get('/marked/key/v1/list')).data.list.map(({ content }: { content: string }) => content)

  const first = await save('a', 1)
  expect(await Promise.all([save('b', 2), save('b', 3)])).toEqual([first, first])
  expect(await contents()).toEqual(['b'])
  // An earlier submit that arrives late.
  expect(await save('a', 1)).toEqual(first)
  expect(await contents()).toEqual(['b'])

  // The form stayed open over a weekend.
  now += 3 * 24 * 3600_000
  expect(await save('b', 4)).toEqual(first)
  await save('c', 4, 'other')
  expect(await contents()).toEqual(['c', 'b'])
  await lin.del(`/marked/key/v1/remove/${first.data}`)
  expect((await save('d', 5)).code).toBe(1001)
})

it('stores a change together with its response, or neither', async () => {
  const { as, app, services } = await openCompany()
  const lin = as('linxm')
  services.db.exec(`create trigger full before insert on answers begin select raise(abort, 'full'); end`)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const response = await app.request('/api/marked/key/v1/add', {
    method: 'POST',
    headers: { Authorization: lin.token, [idempotencyHeader]: 'a' },
    body: JSON.stringify({ content: '签合同', source: 4 }),
  })
  expect(await response.json()).toMatchObject({ code: 500 })
  expect((await lin.get('/marked/key/v1/list')).data.total).toBe(0)
})

it('runs a repeated read again', async () => {
  const { as, app } = await openCompany()
  const { token } = as('linxm')
  async function count() {
    const response = await app.request('/api/sys/user/v1/getAllUserList', {
      method: 'POST',
      headers: { Authorization: token, [idempotencyHeader]: 'a' },
      body: '{}',
    })
    return ((await response.json()) as { data: { total: number } }).data.total
  }
  const before = await count()
  await as('chenyn').del('/sys/monitor/v1/online/logoutAndDel')
  expect(await count()).toBe(before - 1)
})

it('stores a file once if it is uploaded twice', async () => {
  const { as, app } = await openCompany()
  const { token, get } = as('linxm')
  async function send(path: string) {
    const body = new FormData()
    body.append('file', new File(['a'], '方案.txt'))
    const headers = { Authorization: token, [idempotencyHeader]: 'a' }
    return (await app.request(`/api${path}`, { method: 'POST', headers, body })).text()
  }
  for (const path of ['/system/list', '/storage/v1/uploadAvatar'])
    expect(await send(path)).toBe(await send(path))
  expect((await get('/system/list/list?listType=1&status=1')).total).toBe(1)
})

it('stores no session token', async () => {
  const { as, app, services } = await openCompany()
  const { companyId } = services.people.byUserName('linxm.hc')
  const response = await app.request('/api/switchCompany', {
    method: 'POST',
    headers: { Authorization: as('linxm').token, [idempotencyHeader]: 'a' },
    body: JSON.stringify({ companyId }),
  })
  expect(((await response.json()) as { code: number }).code).toBe(1000)
  expect(services.db.prepare('select * from answers').all()).toEqual([])
})

it('stores no responses for strangers and guests, who could fill the disk with them', async () => {
  const { as, app, services } = await openCompany()
  const { data } = await as('lusq').post('/university/queryList')
  const guest = services.sessions.startForGuest(services.people.byUserName('lusq').userId)
  for (const [method, path, Authorization] of [
    ['DELETE', `session/${'x'.repeat(1000)}`, ''],
    ['GET', `university/getInfoById/${data.list[0].universityId}/5`, guest],
  ]) {
    const headers = { Authorization, [idempotencyHeader]: 'a' }
    expect((await app.request(`/api/${path}`, { method, headers })).status).toBe(200)
  }
  expect(services.db.prepare('select request from answers').all()).toEqual([])
})
