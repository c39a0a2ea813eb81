import { expect, it } from 'vitest'
import { openCompany } from '../testing'

const names = (list: { nickName: string }[]) => list.map(({ nickName }) => nickName)

it('finds all people by phone number or chat account, and colleagues by name', async () => {
  const { services, as } = await openCompany()
  const chen = as('chenyn')
  const song = services.people.persons.list().find(({ name }) => name === '宋佳宁')!
  const copied = encodeURIComponent(`+86 ${song.phonenumber}`)
  const { data: found } = await chen.get(`/config/v1/searchUser?phoneNumber=${copied}`)
  expect(found).toMatchObject([{ userName: '宋佳宁', companyCode: 'HC', companyName: '海川商贸' }])
  expect((await chen.get('/config/v1/searchUser?phoneNumber=')).data).toEqual([])
  expect((await chen.get('/config/v1/searchUser?phoneNumber=1380000')).data).toEqual([])

  // The rate limit also counts numbers without an account.
  const guess = (from: number) =>
    Promise.all(
      Array.from({ length: 150 }, (_, index) =>
        chen.get(`/config/v1/searchUser?phoneNumber=${13900000000 + from + index}`),
      ),
    )
  expect((await guess(0)).every(({ code }) => code === 1000)).toBe(true)
  expect((await guess(150)).filter(({ code }) => code === 1001)).toHaveLength(1)

  const card = (code: string) => chen.get(`/sys/user/v1/getUserByCode/${code}`)
  expect((await card(found[0].userCode)).data).toEqual({
    companyName: '海川商贸',
    deptName: '采购部',
    postName: '采购经理',
    phoneNumber: song.phonenumber,
  })
  expect((await card('HC-1')).msg).toBe('用户不存在')

  const search = async (form: object) => (await chen.post('/sys/user/v1/getAllUserList', form)).data
  expect(names((await search({ nickName: '远' })).list)).toEqual(['周明远', '刘思远', '高远航'])
  expect(names((await search({ companyCode: 'HC', nickName: '宋' })).list)).toEqual([])
  const [me, zhao] = ['chenyn', 'zhaozx'].map(name => services.people.byUserName(name).userCode)
  services.chat.friends.befriend(me, [zhao])
  services.chat.friends.setRemark(me, zhao, '测试老赵')
  expect(names((await search({ nickName: '老赵' })).list)).toEqual(['赵子轩'])
  expect(await search({ pageNum: 2, pageSize: 8 })).toMatchObject({ count: 12, list: { length: 4 } })
})

it('lists visitors separately from colleagues', async () => {
  const { as } = await openCompany()
  expect(names((await as('chenyn').get('/sys/user/v1/visitorList')).data)).toEqual(['陆思齐', '沈悦'])
  expect(names((await as('chenyn').get('/sys/user/v1/visitorList?nickName=陆')).data)).toEqual(['陆思齐'])
  expect((await as('tangym').get('/sys/user/v1/visitorList')).data).toEqual([])
  expect(names((await as('linxm').get('/myShareUser')).data)).toEqual(['陆思齐'])
  expect((await as('chenyn').get('/myShareUser')).data).toEqual([])
  expect(JSON.stringify(await as('chenyn').get('/todos/v1/organizing'))).not.toContain('陆思齐')
  // The host's successor becomes the visitor's new host.
  await as('linxm').del('/sys/monitor/v1/online/logoutAndDel')
  expect(names((await as('zhoumy').get('/myShareUser')).data)).toEqual(['陆思齐'])
})

it.each([
  ['lusq', ['林小满']],
  ['shenyue', []],
])('shows the visitor %s nobody of the company except their host', async (visitor, hosts) => {
  const { as } = await openCompany()
  const lu = as(visitor)
  // Visitors must not get the organization tree cached for colleagues.
  await as('chenyn').get('/todos/v1/organizing')
  const [company] = (await lu.get('/todos/v1/organizing')).data
  expect(company).toMatchObject({ name: '晨光科技', type: 1 })
  expect(company.sysDeptInfo.map(({ name }: { name: string }) => name)).toEqual(hosts)
  expect(names((await lu.post('/sys/user/v1/getAllUserList', {})).data.list)).toEqual(hosts)
  for (const path of ['/sys/user/v1/visitorList', '/sys/department/v1/list'])
    expect((await lu.get(path)).data).toEqual([])
  expect(await lu.get('/system/list/list?listType=2')).toMatchObject({ rows: [], total: 0 })
  expect((await lu.get('/mini/customer/pageList')).data.total).toBe(2)
})

it('always has a system administrator in a company', async () => {
  const { as } = await openCompany()
  const rightsOf = async (userName: string) => {
    const { isSysAdmin = false, isAdmin = false } = (await as(userName).get('/getInfo')).data.user
    return { isSysAdmin, isAdmin }
  }
  const zhou = as('zhoumy')
  expect(await rightsOf('zhoumy')).toEqual({ isSysAdmin: true, isAdmin: false })
  expect(await rightsOf('mawj')).toEqual({ isSysAdmin: false, isAdmin: true })
  expect(await rightsOf('linxm')).toEqual({ isSysAdmin: false, isAdmin: false })
  await zhou.del('/sys/monitor/v1/online/logoutAndDel')
  expect(await rightsOf('linxm')).toEqual({ isSysAdmin: true, isAdmin: false })
  expect(await rightsOf('chenyn')).toEqual({ isSysAdmin: false, isAdmin: false })
})
