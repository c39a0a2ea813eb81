import { expect, it } from 'vitest'
import { openCompany } from '../testing'

const names = (list: { nickName: string }[]) => list.map(({ nickName }) => nickName)

it('finds anyone by phone number or chat account, and colleagues by name', async () => {
  const { services, as } = await openCompany()
  const chen = as('chenyn')
  const song = services.people.persons.list().find(({ name }) => name === '宋佳宁')!
  const { data: found } = await chen.get(`/config/v1/searchUser?phoneNumber=${song.phonenumber}`)
  expect(found).toMatchObject([{ userName: '宋佳宁', companyCode: 'HC', companyName: '海川商贸' }])
  expect((await chen.get('/config/v1/searchUser?phoneNumber=')).data).toEqual([])
  expect((await chen.get('/config/v1/searchUser?phoneNumber=1380000')).data).toEqual([])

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
  const [me, zhao] = ['chenyn', 'zhaozx'].map(name => services.people.called(name).userCode)
  services.chat.friends.befriend(me, [zhao])
  services.chat.friends.remark(me, zhao, '测试老赵')
  expect(names((await search({ nickName: '老赵' })).list)).toEqual(['赵子轩'])
  expect(await search({ pageNum: 2, pageSize: 8 })).toMatchObject({ count: 12, list: { length: 4 } })
})

it('keeps visitors apart from the colleagues', async () => {
  const { as } = await openCompany()
  expect(names((await as('chenyn').get('/sys/user/v1/visitorList')).data)).toEqual(['陆思齐', '沈悦'])
  expect(names((await as('chenyn').get('/sys/user/v1/visitorList?nickName=陆')).data)).toEqual(['陆思齐'])
  expect((await as('tangym').get('/sys/user/v1/visitorList')).data).toEqual([])
  expect(names((await as('linxm').get('/myShareUser')).data)).toEqual(['陆思齐'])
  expect((await as('chenyn').get('/myShareUser')).data).toEqual([])
  expect(JSON.stringify(await as('chenyn').get('/todos/v1/organizing'))).not.toContain('陆思齐')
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
