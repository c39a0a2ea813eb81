import { expect, it } from 'vitest'
import { ordersOf } from '../crm/orders'
import { openCompany } from '../testing'

let now = new Date(2026, 5, 15, 10).getTime()
const { services, as } = await openCompany({ now: () => now })
const figures = async (report: string, query = 'countScope=3&userIds=', by = 'huangyt') =>
  (await as(by).get(`/report/${report}?${query}`)).data

it('counts the records of the user, of some subordinates or of everybody', async () => {
  const total = async (query: string, by?: string) =>
    (await figures('getCustomerCount', query, by)).yearCountVo.yearCount
  const zheng = services.people.byUserName('zhengkx').userId
  const linxm = services.people.byUserName('linxm').userId
  expect(await total('countScope=1', 'liusy')).toBe(2)
  expect(await total('countScope=2&userIds=')).toBe(5)
  // Only the user's own subordinates count, even if others are selected.
  expect(await total(`countScope=2&userIds=${zheng},${linxm}`)).toBe(3)
  expect(await total('countScope=2&userIds=', 'liusy')).toBe(0)
  expect(await total('countScope=3')).toBe(9)
  expect(await total('countScope=3', 'songjn')).toBe(0)
})

it('counts customers by type, with all subtypes, and audits by their result', async () => {
  const { customerTypeVoList, customerSourceVoList } = await figures('getCustomerCount')
  expect(customerTypeVoList).toEqual([
    { name: '终端客户', count: 7, percentage: '77.78%', childCount: 4 },
    { name: '渠道客户', count: 2, percentage: '22.22%', childCount: 3 },
  ])
  expect(customerSourceVoList[0]).toEqual({
    customerSource: '客户介绍',
    sourceCount: 2,
    percentage: '22.22%',
  })
  expect((await figures('getContractCount')).statusCountVoList).toEqual([
    { status: 1, num: 2, rate: '40%' },
    { status: 3, num: 2, rate: '40%' },
    { status: 4, num: 1, rate: '20%' },
  ])
})

it('sums up orders by creation and payments by day, without cancelled and rejected ones', async () => {
  const { records } = ordersOf(services)
  const [order] = records.list({ where: { orderStatus: 4 } })
  const then = {
    companyId: order.companyId,
    ownerId: order.createId,
    createdAt: new Date(2025, 5, 3).getTime(),
  }
  for (let count = 0; count < 5; count++) records.insert({ ...order, orderStatus: 1 }, then)
  const { monthCountVo, rowthThrendCountVoList } = await figures('getOrderCount')
  expect(monthCountVo).toMatchObject({ monthCount: 3, monthYoy: -40, monthSum: 87992 })
  expect(rowthThrendCountVoList).toHaveLength(12)
  expect(rowthThrendCountVoList.slice(-2)).toEqual([
    { month: '5月', orderAmountSum: 26000, collectionAmountSum: 31200 },
    { month: '6月', orderAmountSum: 87992, collectionAmountSum: 10400 },
  ])
})

it.each([
  ['客户', '星海传媒', '驳回'],
  ['合同', '宴会厅投屏合同', '驳回'],
  ['报价', '宴会厅投屏报价', '驳回'],
  ['订单', '宴会厅投屏', '驳回'],
  ['订单', '备用投屏器', '已取消'],
] as const)('shows the status of a %s in search results: %s, %s', async (kind, name, state) => {
  const finds = await services.search.find(name, services.people.byUserName('huangyt'), [kind])
  expect(finds.find(({ title }) => title === name)?.content).toContain(`状态：${state}`)
})

it.each([
  ['2027-01-01T00:00', ['2026年2月', '2026年12月', '1月']],
  ['2027-03-31T12:00', ['2026年4月', '2月', '3月']],
  ['2027-12-31T23:59', ['1月', '11月', '12月']],
])('shows the last twelve months on %s', async (time, [first, ...last]) => {
  now = Date.parse(time)
  const months = (await figures('getOrderCount')).rowthThrendCountVoList.map(
    ({ month }: { month: string }) => month,
  )
  expect([months.length, months[0], months.slice(-2)]).toEqual([12, first, last])
  expect(new Set(months).size).toBe(12)
})
