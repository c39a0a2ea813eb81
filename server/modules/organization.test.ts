import { expect, it } from 'vitest'
import { openCompany } from '../testing'

it('shows the organization tree only to people of the company', async () => {
  const { as } = await openCompany()
  expect(await as().get('/todos/v1/organizing')).toMatchObject({ code: 1002 })

  const { data: tree } = await as('chenyn').get('/todos/v1/organizing')
  expect(tree).toHaveLength(1)
  expect(tree[0]).toMatchObject({ name: '晨光科技', type: 1 })
  expect(JSON.stringify(tree)).toContain('"name":"赵子轩"')
  expect(JSON.stringify(tree)).toContain('"pinyin":"zhaozixuan"')
  expect(JSON.stringify(tree)).not.toContain('唐一鸣')
})

it('sends the organization tree again only after people have changed', async () => {
  const { as, app, services } = await openCompany()
  const { token } = as('chenyn')
  const ask = (tag = '') =>
    app.request('/api/todos/v1/organizing', { headers: { Authorization: token, 'If-None-Match': tag } })
  const first = await ask()
  const tag = first.headers.get('ETag')!
  expect((await ask(tag)).status).toBe(304)
  services.people.accounts.change(services.people.byUserName('zhaozx').userId, { nickName: '赵梓轩' })
  const second = await ask(tag)
  expect([second.status, await second.text()]).toEqual([200, expect.stringContaining('赵梓轩')])
})

it('lists a user’s superior and subordinates', async () => {
  const { as } = await openCompany()
  const { data } = await as('linxm').get('/todos/v1/getJobPersonnelList')
  const names = (list: { userName: string }[]) => list.map(({ userName }) => userName)
  expect(names(data.superiorPersonnel)).toEqual(['周明远'])
  expect(names(data.subordinateStaff)).toEqual(['陈一诺', '赵子轩', '孙若溪', '吴俊杰'])
})
