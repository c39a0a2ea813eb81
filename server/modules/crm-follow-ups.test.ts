import { expect, it } from 'vitest'
import { openCompany } from '../testing'

const { services, as } = await openCompany()
const [liu, zheng, lin] = ['liusy', 'zhengkx', 'linxm'].map(as)
const search = { pageNum: 1, pageSize: 20, queryType: 5 }
const customerNamed = async (customerName: string) =>
  (await lin.post('/customer/v1/customerPage', { ...search, customerName })).data.list[0]
const { customerId } = await customerNamed('启明医疗')
const contactsOf = async (customer: string, personnelName = '') =>
  (
    await lin.get(
      `/customerPersonnel/customerPersonnels?customerId=${customer}&personnelName=${personnelName}`,
    )
  ).data

const contact = {
  customerId,
  personnelName: '顾明远',
  phoneNumber: '13900001111',
  sex: 1,
  age: null,
  isResign: 1,
  personType: 2,
  businessCard: '[]',
}
const saveContact = (by: typeof liu, changes: object = {}) =>
  by.put('/customerPersonnel/customerPersonnelAddOrUdp', { ...contact, ...changes })

it('lets only the person responsible for a customer change its contacts, and all colleagues read them', async () => {
  expect((await saveContact(zheng)).msg).toBe('只有该客户的跟进人可以操作')
  const { data: customerPersonnelId } = await saveContact(liu)
  expect((await contactsOf(customerId, '明远')).length).toBe(1)
  expect(await contactsOf('')).toEqual([])
  expect((await customerNamed('启明医疗')).personnelNumber).toBe(2)

  const { customerId: other } = await customerNamed('远山物流')
  expect((await saveContact(zheng, { customerPersonnelId, customerId: other })).code).toBe(1001)
  await saveContact(liu, { customerPersonnelId, customerId: other, age: '41' })
  const { data } = (await lin.get(`/customerPersonnel/personDetail/${customerPersonnelId}`)).data
  expect(data).toMatchObject({ customerId, age: 41, personnelName: '顾明远' })
})

it('stores follow-ups with their author and their contact', async () => {
  const me = services.people.byUserName('liusy').userId
  const [{ customerPersonnelId }] = await contactsOf(customerId, '陆思齐')
  const record = {
    customerFollowRecordId: '',
    customerId,
    customerContactPerson: customerPersonnelId,
    followType: 2,
    followPersonId: me,
    flowTime: '2026-03-05',
    followContent: '设备已验收',
  }
  const save = (by: typeof liu, changes: object = {}) =>
    by.put('/customerFollowRecord/addOrUdp', { ...record, ...changes })
  const found = async () =>
    (await lin.get(`/customerFollowRecord/page?customerId=${customerId}&followContent=验收`)).data

  const [stranger] = await contactsOf((await customerNamed('远山物流')).customerId)
  expect((await save(liu, { customerContactPerson: stranger.customerPersonnelId })).msg).toBe(
    '请选择该客户的联系人',
  )
  expect((await save(zheng)).code).toBe(1001)
  await save(liu)
  const { list, total } = await found()
  expect(total).toBe(1)
  expect(list[0]).toMatchObject({ followPerson: '刘思远', customerName: '启明医疗', followType: 2 })

  await save(liu, { ...list[0], followContent: '设备验收通过' })
  expect((await found()).list).toMatchObject([{ followContent: '设备验收通过' }])
  const remove = `/customerFollowRecord/delete/${list[0].customerFollowRecordId}`
  expect((await zheng.del(remove)).code).toBe(1001)
  expect((await liu.del(remove)).code).toBe(1000)
  expect((await found()).total).toBe(0)
})

it('keeps one contact and one follow-up when their edited forms are resubmitted', async () => {
  const [{ customerPersonnelId: customerContactPerson }] = await contactsOf(customerId, '陆思齐')
  const [contacts, followUps] = [liu.lossyForm(), liu.lossyForm()]
  const followPersonId = services.people.byUserName('liusy').userId
  const followUp = {
    customerId,
    customerContactPerson,
    followType: 1,
    followPersonId,
    flowTime: '2026-03-06',
  }
  for (const text of ['弱网', '弱网下']) {
    await contacts.put('/customerPersonnel/customerPersonnelAddOrUdp', { ...contact, personnelName: text })
    await followUps.put('/customerFollowRecord/addOrUdp', { ...followUp, followContent: text })
  }
  expect(await contactsOf(customerId, '弱网')).toMatchObject([{ personnelName: '弱网下' }])
  const { data } = await lin.get(`/customerFollowRecord/page?customerId=${customerId}&followContent=弱网`)
  expect(data.list).toMatchObject([{ followContent: '弱网下' }])
})

it('keeps one purchase intention for each product, and offers a customer the other products', async () => {
  const offered = async () =>
    (await liu.post('/product/pageProduct', { pageSize: 50, customerId, isExcludeIntentionProduct: 1 })).data
      .data.list as { productId: string; productName: string }[]
  const { productId } = (await offered()).find(({ productName }) => productName === '安装与培训')!
  const save = (by: typeof liu, intentionLevel: number) =>
    by.put('/product/intentionAddOrUpd', { customerId, productId, intentionLevel })
  expect((await save(zheng, 1)).code).toBe(1001)
  await save(liu, 1)
  await save(liu, 3)
  expect((await offered()).some(each => each.productId === productId)).toBe(false)

  const found = async (filter: object) => (await lin.post('/product/productIntention', filter)).data
  expect((await found({ customerId, productName: '培训' })).list).toMatchObject([
    { productName: '安装与培训', intentionLevel: 3, price: 600 },
  ])
  expect((await found({ customerId, productName: '培训', intentionLevel: 1 })).total).toBe(0)
  // Without a customer, this lists the purchase intentions of all customers.
  expect((await found({ customerId: '' })).total).toBe(6)
  expect((await as('songjn').post('/product/productIntention')).data.total).toBe(0)
})
