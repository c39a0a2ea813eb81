import { expect, it } from 'vitest'
import { customersOf } from '../crm/customers'
import { noticesTo, openCompany, textsTo } from '../testing'

const { services, as } = await openCompany()
const [liu, zheng, huang, lin, visitor] = ['liusy', 'zhengkx', 'huangyt', 'linxm', 'lusq'].map(as)

const search = { pageNum: 1, pageSize: 20, queryType: 5 }
const findCustomer = async (customerName: string, by = liu) =>
  (await by.post('/customer/v1/customerPage', { ...search, customerName })).data.list[0]

const form = {
  customerName: '新港集团',
  customerNumber: 'KH2001',
  customerTypeId: '101',
  sourceId: 1,
  industry: '',
  scale: 2,
  progress: 1,
  starLevel: 3,
  region: 11,
  businessLicense: '[]',
}

it('filters customers by their relation to the user', async () => {
  const industry = (await liu.get('/system/dict/data/infoList?dictType=industry')).data[0].dictCode
  const regions = (await liu.get('/system/dict/data/getAllRegion')).data
  Object.assign(form, { industry, region: regions[0].srId })
  const total = async (by: typeof liu, queryType: number, more = {}) =>
    (await by.post('/customer/v1/customerPage', { ...search, ...more, queryType })).data.total
  expect(await Promise.all([1, 2, 3, 4, 5, 6, 7].map(scope => total(liu, scope)))).toEqual([
    3, 0, 0, 0, 10, 0, 2,
  ])
  expect(await Promise.all([1, 2, 3, 6].map(scope => total(huang, scope)))).toEqual([0, 1, 7, 6])
  // A customer type includes its subtypes.
  expect(await Promise.all(['2', '201', '1'].map(id => total(liu, 5, { customerTypeId: id })))).toEqual([
    2, 1, 8,
  ])
  expect((await huang.get('/customer/v1/countTip')).data).toEqual([
    { tipType: '1', tipCount: 0 },
    { tipType: '2', tipCount: 1 },
    { tipType: '3', tipCount: 0 },
    { tipType: '4', tipCount: 2 },
  ])
  const [near] = (
    await liu.post('/customer/v1/customerPage', {
      ...search,
      customerName: '启明',
      latitude: 31.24,
      longitude: 121.47,
    })
  ).data.list
  expect(near.distance).toBeGreaterThan(1000)
  expect(near.distance).toBeLessThan(1300)
})

it('lets only the auditor of a new customer approve it, and only in its current version', async () => {
  const { data: customerId } = await liu.put('/customer/v1/customerAddOrUpd', { ...form, status: 3 })
  const waiting = (await liu.get(`/customer/v1/getInfoById/${customerId}`)).data
  expect(waiting).toMatchObject({ status: 1, followUpPersonName: '刘思远' })
  expect(noticesTo(services, 'huangyt').at(-1)).toMatchObject({ description: 'customerAudit', customerId })

  const [{ approvalNodes }] = waiting.auditVoList
  const decide = (by: typeof liu, decision: object) =>
    by.put('/customer/v1/statusChange', { customerId, approvalNodes, remark: '', status: 3, ...decision })
  expect((await decide(zheng, {})).code).toBe(1001)
  expect((await decide(huang, { status: 4 })).msg).toBe('请输入原因')
  expect((await decide(huang, { approvalNodes: '9' })).code).toBe(1001)
  expect((await decide(huang, {})).code).toBe(1000)
  expect((await liu.get(`/customer/v1/getInfoById/${customerId}`)).data.status).toBe(3)
  expect((await liu.put('/customer/v1/customerAddOrUpd', { ...form, customerId })).msg).toBe(
    '审核通过的客户不能修改',
  )
})

it('gives a customer of the pool to the first person who claims it', async () => {
  const { customerId } = await findCustomer('东港贸易')
  expect((await liu.get(`/customer/v1/publicPoolCollection/${customerId}`)).code).toBe(1000)
  expect((await zheng.get(`/customer/v1/publicPoolCollection/${customerId}`)).msg).toBe('该客户已被领取')
  expect((await zheng.get(`/customer/v1/publicPoolTrans/${customerId}`)).code).toBe(1001)
  const toVisitor = { customerId, followUpPersonId: services.people.byUserName('lusq').userId }
  expect((await liu.put('/customer/v1/customerChange', toVisitor)).msg).toBe('请选择用户')
  const toZheng = { customerId, followUpPersonId: services.people.byUserName('zhengkx').userId }
  await liu.put('/customer/v1/customerChange', toZheng)
  expect(textsTo(services, 'zhengkx')).toContain('刘思远已将客户“东港贸易”转交给您')
  expect((await zheng.get(`/customer/v1/publicPoolTrans/${customerId}`)).code).toBe(1000)
  expect((await findCustomer('东港贸易')).followUpPersonId).toBe('')
})

it('notifies the person who becomes responsible for a customer', async () => {
  const { customerId, customerName } = await findCustomer('启明医疗')
  customersOf(services).records.change(customerId, { auditStatus: 0 })
  const [liusy, zhengkx] = ['liusy', 'zhengkx'].map(name => services.people.byUserName(name).userId)
  const customer = { ...form, customerId, customerName, followUpPerson: zhengkx }
  await liu.put('/customer/v1/customerAddOrUpd', customer)
  expect(textsTo(services, 'zhengkx')).toContain('刘思远已将客户“启明医疗”转交给您')
  await zheng.put('/customer/v1/customerChange', { customerId, followUpPersonId: liusy })
})

it('shows customers only to colleagues', async () => {
  const { customerId } = await findCustomer('启明医疗')
  for (const other of [visitor, as('songjn')])
    expect((await other.get(`/customer/v1/getInfoById/${customerId}`)).code).toBe(1001)
  expect((await as('songjn').post('/customer/v1/customerPage', search)).data.total).toBe(0)
})

it('passes customers and audits of leavers on to their successors', async () => {
  const { people, jobQueue } = services
  people.leave(people.byUserName('huangyt').userId)
  people.leave(people.byUserName('liusy').userId)
  jobQueue.run()
  await jobQueue.settle()
  const zhou = people.byUserName('zhoumy').userId
  expect(await findCustomer('启明医疗', zheng)).toMatchObject({ followUpPersonId: zhou })
  expect((await findCustomer('江南建工', zheng)).auditVoList).toMatchObject([{ approvalPersonId: zhou }])
  expect((await as('zhoumy').get('/customer/v1/countTip')).data[1]).toEqual({ tipType: '2', tipCount: 1 })
  // One of the leavers also had to audit a sample contract.
  expect(noticesTo(services, 'zhoumy').map(({ description }) => description)).toContain('contractAudit')
  const { data: customerId } = await lin.put('/customer/v1/customerAddOrUpd', form)
  expect(noticesTo(services, 'zhoumy')).toContainEqual(
    expect.objectContaining({ description: 'customerAudit', customerId }),
  )
})

it('lists the names of all customers, newest first', async () => {
  const { records } = customersOf(services)
  const customer = records.find({})!
  const { companyId } = customer
  services.db.transaction(() => {
    for (let number = 1; number <= 2000; number++)
      records.insert({ ...customer, customerName: `客户${number}` }, { companyId })
  })()
  const { data } = await zheng.get('/customer/v1/customerlist')
  expect(data.length).toBe(records.count({ companyId }))
  expect([data[0].customerName, data[1999].customerName]).toEqual(['客户2000', '客户1'])
})

it('keeps one customer when its edited form is resubmitted, also during the audit', async () => {
  const { put } = lin.lossyForm()
  const followUpPerson = services.people.byUserName('zhengkx').userId
  for (const customerName of ['弱网', '弱网集团'])
    await put('/customer/v1/customerAddOrUpd', { ...form, customerName, followUpPerson })
  expect(textsTo(services, 'zhengkx')).toContain('林小满已将客户“弱网集团”转交给您')
  const { data } = await lin.post('/customer/v1/customerPage', { ...search, customerName: '弱网' })
  expect(data.list).toMatchObject([{ customerName: '弱网集团', status: 1 }])
})
