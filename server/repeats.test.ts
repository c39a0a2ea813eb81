import { expect, it, vi } from 'vitest'
import { markHeader } from './repeats'
import { openCompany } from './testing'

it('does a repeated request once, and answers it as the first time', async () => {
  const { as, company } = await openCompany()
  const [lin, chen] = [as('linxm'), as('chenyn')]
  const item = { content: '签合同', source: 4 }
  async function add(mark: string, { token } = lin, form: object = item) {
    const response = await company.request('/api/marked/key/v1/add', {
      method: 'POST',
      headers: { Authorization: token, [markHeader]: mark },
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

it('changes what it has saved when a form comes again with another text', async () => {
  let now = Date.now()
  const { as, company } = await openCompany({ now: () => now })
  const lin = as('linxm')
  async function save(content: string, sentAt: number, mark = 'form') {
    const response = await company.request('/api/marked/key/v1/add', {
      method: 'POST',
      headers: { Authorization: lin.token, [markHeader]: `${mark};${content};${sentAt}` },
      body: JSON.stringify({ content, source: 4 }),
    })
    return response.json() as Promise<{ code: number; data: string }>
  }
  const contents = async () =>
    (await lin.get('/marked/key/v1/list')).data.list.map(({ content }: { content: string }) => content)

  const first = await save('a', 1)
  expect(await Promise.all([save('b', 2), save('b', 3)])).toEqual([first, first])
  expect(await contents()).toEqual(['b'])
  // An older text that was still on its way.
  expect(await save('a', 1)).toEqual(first)
  expect(await contents()).toEqual(['b'])

  // The form stood open over a weekend.
  now += 3 * 24 * 3600_000
  expect(await save('b', 4)).toEqual(first)
  await save('c', 4, 'other')
  expect(await contents()).toEqual(['c', 'b'])
  await lin.del(`/marked/key/v1/remove/${first.data}`)
  expect((await save('d', 5)).code).toBe(1001)
})

it('stores a change together with its answer, or neither', async () => {
  const { as, company, services } = await openCompany()
  const lin = as('linxm')
  services.db.exec(`create trigger full before insert on answers begin select raise(abort, 'full'); end`)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const response = await company.request('/api/marked/key/v1/add', {
    method: 'POST',
    headers: { Authorization: lin.token, [markHeader]: 'a' },
    body: JSON.stringify({ content: '签合同', source: 4 }),
  })
  expect(await response.json()).toMatchObject({ code: 500 })
  expect((await lin.get('/marked/key/v1/list')).data.total).toBe(0)
})

it('reads anew for a repeated question', async () => {
  const { as, company } = await openCompany()
  const { token } = as('linxm')
  async function count() {
    const response = await company.request('/api/sys/user/v1/getAllUserList', {
      method: 'POST',
      headers: { Authorization: token, [markHeader]: 'a' },
      body: '{}',
    })
    return ((await response.json()) as { data: { total: number } }).data.total
  }
  const before = await count()
  await as('chenyn').del('/sys/monitor/v1/online/logoutAndDel')
  expect(await count()).toBe(before - 1)
})

it('stores a file once that is sent again', async () => {
  const { as, company } = await openCompany()
  const { token, get } = as('linxm')
  async function send(path: string) {
    const body = new FormData()
    body.append('file', new File(['a'], '方案.txt'))
    const headers = { Authorization: token, [markHeader]: 'a' }
    return (await company.request(`/api${path}`, { method: 'POST', headers, body })).text()
  }
  for (const path of ['/system/list', '/storage/v1/uploadAvatar'])
    expect(await send(path)).toBe(await send(path))
  expect((await get('/system/list/list?listType=1&status=1')).total).toBe(1)
})

it('keeps no token of a session', async () => {
  const { as, company, services } = await openCompany()
  const { companyId } = services.people.called('linxm.hc')
  const response = await company.request('/api/switchCompany', {
    method: 'POST',
    headers: { Authorization: as('linxm').token, [markHeader]: 'a' },
    body: JSON.stringify({ companyId }),
  })
  expect(((await response.json()) as { code: number }).code).toBe(1000)
  expect(services.db.prepare('select * from answers').all()).toEqual([])
})
