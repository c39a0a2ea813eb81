import { expect, it } from 'vitest'
import { contractsOf } from '../crm/contracts'
import { repairStuckOrders, ordersOf } from '../crm/orders'
import { noticesTo, openCompany } from '../testing'

let time = Date.parse('2026-03-02T09:00:00')
const { services, as } = await openCompany({ now: () => time })
const [liu, zheng, gao, visitor] = ['liusy', 'zhengkx', 'gaoyh', 'lusq'].map(as)
type Person = typeof liu

const search = { pageNum: 1, pageSize: 10, queryType: 5 }
const customerOf = async (customerName: string) =>
  (await liu.post('/customer/v1/customerPage', { ...search, customerName })).data.list[0].customerId
const customerId = await customerOf('启明医疗')
const contactOf = async (customerId: string) =>
  (await liu.get(`/customerPersonnel/customerPersonnels?customerId=${customerId}`)).data[0]
    .customerPersonnelId
const customerUserId = await contactOf(customerId)
const packages = (await liu.post('/product/pageProduct', search)).data.list
const file = JSON.stringify([{ uid: 1, name: 'a.pdf', type: 'pdf', url: `/files/${'a'.repeat(32)}.pdf` }])

const { data: contractId } = await liu.put('/contract/addOrUpdate', {
  title: '年度合同',
  contractCode: 'HT-1',
  salesman: services.people.byUserName('liusy').userId,
  customerId,
  contactsId: customerUserId,
  contractType: '1',
  appendix: file,
  signedOtherParty: '王敏',
  ourSignatory: services.people.byUserName('liusy').userId,
  contactInfoSignatory: '1',
  dateSigned: '2026-03-01',
  paymentMethod: '月结',
  paymentDate: '2026-04-01',
  amount: 1,
})

const form = {
  isStorageStatus: 0,
  orderName: '会议室改造',
  platformCode: 1,
  customerId,
  customerUserId,
  orderDetailList: [{ ...packages[0], number: 3, unitPrice: 4500.005, price: 1, discription: '含安装' }],
  signingTime: '2026-03-02',
  startTime: '2026-03-02',
  endTime: '2026-12-31',
  paymentMethod: 2,
  orderStatus: 1,
  contractId,
  annex: '[]',
}
const save = (by: Person, changes: object = {}) => by.put('/order/orderInfoAddOrUpd', { ...form, ...changes })
const get = async (id: string, by = liu) => (await by.get(`/order/orderInfoById/${id}`)).data
const total = async (by: Person, more: object = {}) =>
  (await by.post('/order/orderPagelist', { ...search, ...more })).data.total

async function pass(orderInfoId: string) {
  const [{ approvalNodes }] = (await get(orderInfoId)).auditVoList
  return gao.put('/order/orderStatusChange', { orderInfoId, approvalNodes, remark: '', status: 3 })
}

const plan = {
  planName: '首期',
  collectionAmount: 13500.02,
  planCollectionTime: '2026-04-01',
  period: '1',
  collectionMethod: 2,
  isReminder: 0,
  reminderIds: '',
  reminderTimes: '',
}
const payment = {
  collectionAmount: '5000.01',
  collectionTime: '2026-04-01',
  collectionMethod: 2,
  credential: file,
}

it('shows a draft only to its author until it becomes an order, with the date of that day', async () => {
  const { data: orderInfoId } = await liu.put('/order/orderInfoAddOrUpd', {
    isStorageStatus: 1,
    orderName: '草稿',
    orderDetailList: [],
    orderStatus: 1,
  })
  expect(await Promise.all([liu, zheng].map(by => total(by, { isStorageStatus: 1 })))).toEqual([1, 0])
  expect(await total(liu, { orderName: '草稿' })).toBe(0)
  expect((await zheng.get(`/order/orderInfoById/${orderInfoId}`)).code).toBe(1001)
  expect((await save(zheng, { orderInfoId })).code).toBe(1001)

  time += 86_400_000
  expect((await save(liu, { orderInfoId })).data).toBe(orderInfoId)
  expect(await get(orderInfoId, zheng)).toMatchObject({
    createTime: '2026-03-03 09:00:00',
    approvalStatus: 1,
    clinchNumber: 3,
    orderAmount: 13500.02,
    pricingAmount: 3 * packages[0].price,
    contractName: '年度合同',
    canChange: false,
  })
  expect(await total(liu, { isStorageStatus: 1 })).toBe(0)
  expect(noticesTo(services, 'gaoyh').map(({ description }) => description)).toContain('orderAudit')
})

it('accepts one payment plan for an approved order, and payments for it', async () => {
  const { data: orderInfoId } = await save(liu)
  const addPlan = (by: Person) => by.put('/order/collectionPlanAddOrUpd', { ...plan, orderInfoId })
  const pay = (by: Person, changes = {}) =>
    by.put('/order/collectionPlanFlowSubmit', { ...payment, orderCollectionPlanId: orderInfoId, ...changes })
  expect((await addPlan(liu)).code).toBe(1001)
  await pass(orderInfoId)
  expect((await pay(liu)).code).toBe(1001)
  expect((await addPlan(zheng)).code).toBe(1001)
  expect((await addPlan(liu)).code).toBe(1000)
  expect((await addPlan(liu)).msg).toBe('该订单已有回款计划')

  expect((await pay(liu, { collectionAmount: 0 })).code).toBe(1001)
  expect((await pay(liu, { credential: '[]' })).msg).toBe('请上传回款凭证')
  expect((await pay(zheng)).code).toBe(1001)
  for (const collectionAmount of [5000.01, 8500.01]) await pay(liu, { collectionAmount })
  // Refused, since a payment with this voucher, amount and date exists.
  expect((await pay(liu, { collectionAmount: 8500.01, remark: '尾款' })).code).toBe(1001)
  const { data: known } = (await zheng.get(`/order/collectionPlanFlowSelect/${orderInfoId}`)).data
  expect(known).toMatchObject({ orderAmount: 13500.02, collectionAmount: 13500.02 })
  expect(known.collectionPlanDetailList.map((entry: typeof payment) => entry.collectionAmount)).toEqual([
    13500.02, 5000.01, 8500.01,
  ])
  expect(await get(orderInfoId)).toMatchObject({ orderStatus: 2, collectionAmount: 13500.02 })

  expect((await liu.post(`/order/cancel/${orderInfoId}`)).code).toBe(1001)
  expect((await save(liu, { orderInfoId })).code).toBe(1001)
  expect((await liu.post(`/order/done/${orderInfoId}`)).code).toBe(1000)
  expect((await pay(liu)).code).toBe(1001)
  expect((await liu.del(`/order/delete/${orderInfoId}`)).code).toBe(1001)
})

it('stops the audit of a cancelled order, and continues it with the order', async () => {
  const waiting = () => total(gao, { queryType: 2, orderName: '改期' })
  const { data: orderInfoId } = await save(liu, { orderName: '改期' })
  expect(await waiting()).toBe(1)
  await save(liu, { orderInfoId, orderName: '改期', orderStatus: 4 })
  expect(await waiting()).toBe(0)
  expect(await get(orderInfoId)).toMatchObject({ approvalStatus: 1, orderStatus: 4 })
  await save(liu, { orderInfoId, orderName: '改期' })
  expect(await waiting()).toBe(1)
  await pass(orderInfoId)
  expect((await save(liu, { orderInfoId })).msg).toBe('订单已审核，不能修改')
})

it('accepts payments for an order that was saved with the status of a partly paid one', async () => {
  const { data: orderInfoId } = await save(liu, { orderStatus: 2 })
  expect(await get(orderInfoId)).toMatchObject({ orderStatus: 1 })
  await pass(orderInfoId)
  ordersOf(services).records.change(orderInfoId, { orderStatus: 2 })
  repairStuckOrders(services)
  expect((await liu.put('/order/collectionPlanAddOrUpd', { ...plan, orderInfoId })).code).toBe(1000)
  await liu.put('/order/collectionPlanFlowSubmit', { ...payment, orderCollectionPlanId: orderInfoId })
  repairStuckOrders(services)
  expect(await get(orderInfoId)).toMatchObject({ orderStatus: 2 })
})

it('reminds people of expected payments, until the money has arrived or the order has ended', async () => {
  const texts = (amount = '') =>
    services.db.prepare(`select id from chat_message where payload like '%回款提醒%${amount}%'`).all().length
  const reminder = {
    ...plan,
    isReminder: 1,
    reminderIds: services.people.byUserName('zhengkx').userId,
    reminderTimes: '2026-03-10 09:00:00,2026-03-11 09:00:00',
  }
  const { data: orderInfoId } = await save(liu)
  await pass(orderInfoId)
  const stranger = { reminderIds: services.people.byUserName('songjn').userId }
  expect(
    (await liu.put('/order/collectionPlanAddOrUpd', { ...reminder, orderInfoId, ...stranger })).code,
  ).toBe(1001)
  await liu.put('/order/collectionPlanAddOrUpd', { ...reminder, orderInfoId })
  time = Date.parse('2026-03-10T09:01:00')
  await total(liu)
  expect(texts()).toBe(1)
  await liu.post(`/order/cancel/${orderInfoId}`)
  time = Date.parse('2026-03-11T09:01:00')
  await total(liu)
  expect(texts()).toBe(1)

  // Orders without an audit can be changed after their payment plan was saved.
  const { data: other } = await save(liu)
  const { records } = ordersOf(services)
  records.change(other, { auditStatus: 0 })
  const later = { ...reminder, reminderTimes: '2026-03-12 09:00:00,2026-03-13 09:00:00' }
  await liu.put('/order/collectionPlanAddOrUpd', { ...later, orderInfoId: other })
  await save(liu, {
    orderInfoId: other,
    orderDetailList: [{ ...packages[0], number: 1, unitPrice: 5000.01 }],
  })
  time = Date.parse('2026-03-12T09:01:00')
  await total(liu)
  expect(texts('5000.01')).toBe(1)
  await liu.put('/order/collectionPlanFlowSubmit', { ...payment, orderCollectionPlanId: other })
  time = Date.parse('2026-03-13T09:01:00')
  await total(liu)
  expect(texts()).toBe(2)
})

it('refuses data of another customer, and finds orders by the period in which they are valid', async () => {
  const other = await customerOf('远山物流')
  for (const changes of [
    { customerId: other },
    { customerUserId: await contactOf(other) },
    { endTime: '2026-03-01' },
    { contractId: 'none' },
    { orderDetailList: [{ packageId: 'none', number: 1, unitPrice: 1 }] },
  ])
    expect((await save(liu, changes)).code).toBe(1001)
  expect((await save(visitor)).code).toBe(1001)
  contractsOf(services).records.change(contractId, { auditStatus: 0 })
  expect((await liu.get(`/contract/delContractById/${contractId}`)).msg).toBe('已有订单关联该合同，不能删除')

  await save(zheng, { orderName: '短期', startTime: '2025-01-01', endTime: '2025-01-31' })
  const during = (startTime: string, endTime: string) => total(liu, { orderName: '短', startTime, endTime })
  expect(
    await Promise.all([
      during('2025-01-31 10:00:00', '2025-03-01 00:00:00'),
      during('2025-02-01 00:00:00', '2025-03-01 00:00:00'),
    ]),
  ).toEqual([1, 0])
})

it('keeps one order, one plan and one payment when their edited forms are resubmitted', async () => {
  const [order, planning, paying] = [liu.lossyForm(), liu.lossyForm(), liu.lossyForm()]
  const named = { orderName: '弱网' }
  const keep = (changes: object) => order.put('/order/orderInfoAddOrUpd', { ...form, ...named, ...changes })
  const { data: orderInfoId } = await keep({ isStorageStatus: 1 })
  for (const changes of [{ isStorageStatus: 1, remark: '暂存' }, {}, { remark: '急' }])
    expect((await keep(changes)).data).toBe(orderInfoId)
  expect([await total(liu, { ...named, isStorageStatus: 1 }), await total(liu, named)]).toEqual([0, 1])
  expect(await get(orderInfoId)).toMatchObject({ remark: '急', approvalStatus: 1 })
  await pass(orderInfoId)
  expect((await keep({ remark: '很急' })).msg).toBe('刚才已提交成功，请返回列表查看')

  for (const planName of ['首期', '一次付清'])
    await planning.put('/order/collectionPlanAddOrUpd', { ...plan, planName, orderInfoId })
  for (const collectionAmount of [50, 5000])
    await paying.put('/order/collectionPlanFlowSubmit', {
      ...{ ...payment, collectionAmount },
      orderCollectionPlanId: orderInfoId,
    })
  const { data: known } = (await liu.get(`/order/collectionPlanFlowSelect/${orderInfoId}`)).data
  expect(known).toMatchObject({ planName: '一次付清', collectionAmount: 5000 })
  expect(known.collectionPlanDetailList).toHaveLength(2)
})

it('passes the open orders of a leaver and their payment reminders on to the successor', async () => {
  const { people } = services
  const { data: orderInfoId } = await save(liu, { orderName: '交接' })
  await pass(orderInfoId)
  await liu.put('/order/collectionPlanAddOrUpd', {
    ...{ ...plan, orderInfoId, isReminder: 1, reminderTimes: '2026-03-20 09:00:00' },
    reminderIds: people.byUserName('liusy').userId,
  })
  const superior = people.successorIdOf(people.byUserName('liusy').userId)!
  const next = as(people.accounts.get(superior)!.userName)
  people.leave(people.byUserName('liusy').userId)
  await services.jobQueue.settle()
  expect(await total(next, { queryType: 1, orderName: '交接' })).toBe(1)
  expect(await get(orderInfoId, next)).toMatchObject({ createBy: '刘思远（已离职）', canChange: true })
  time = Date.parse('2026-03-20T09:01:00')
  await total(next)
  const reminders = services.db
    .prepare(`select id from chat_message where receiver = ? and payload like '%回款提醒%交接%'`)
    .all(people.user(superior)!.userCode)
  expect(reminders).toHaveLength(1)
})
