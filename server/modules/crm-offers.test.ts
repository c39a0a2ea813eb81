import { expect, it } from 'vitest'
import { auditorRecords } from '../crm/audits'
import { contractsOf } from '../crm/contracts'
import { noticesTo, openCompany, textsTo } from '../testing'

const { services, as } = await openCompany()
// Liu is responsible for the customer, Huang and Gao audit contracts, and Zheng isn't involved.
const [liu, zheng, huang, gao, chen] = ['liusy', 'zhengkx', 'huangyt', 'gaoyh', 'chenyn'].map(as)
const idOf = (userName: string) => services.people.byUserName(userName).userId

const search = { pageNum: 1, pageSize: 10 }
const customerCalled = async (customerName: string) =>
  (await liu.post('/customer/v1/customerPage', { ...search, queryType: 5, customerName })).data.list[0]
    .customerId
const contactOf = async (customerId: string) =>
  (await liu.get(`/customerPersonnel/customerPersonnels?customerId=${customerId}`)).data[0]
    .customerPersonnelId

const customerId = await customerCalled('启明医疗')
const contactsId = await contactOf(customerId)
const contract = {
  title: '影像设备年度合同',
  contractCode: 'HT2001',
  salesman: idOf('liusy'),
  customerId,
  contactsId,
  contractType: '1',
  appendix: JSON.stringify([{ uid: 1, name: '合同.pdf', url: `/files/${'a'.repeat(32)}.pdf` }]),
  signedOtherParty: '王院长',
  ourSignatory: idOf('zhoumy'),
  contactInfoSignatory: '021-6288',
  dateSigned: '2025-03-05',
  paymentMethod: '分三期',
  paymentDate: '2025-04-01',
  amount: 120000,
}
const quotation = { quotationName: '影像设备报价', customerId, bidder: idOf('liusy'), remark: '' }
const total = async (by: typeof liu, kind: 'contract' | 'quotation', more: object) => {
  const { data } = await by.post(`/${kind}/${kind}Page`, { ...search, queryType: 5, ...more })
  return (data.data ?? data).total
}

it('needs the approval of both auditors for a contract, and notifies its creator and the salesman', async () => {
  const { data: contractId } = await chen.put('/contract/addOrUpdate', { ...contract, status: 3 })
  const get = async (by = liu) => (await by.get(`/contract/getContractById/${contractId}`)).data
  const [{ approvalNodes }] = (await get()).auditVoList
  const decide = (by: typeof liu, more = {}) =>
    by.put('/contract/contractStatusChange', { contractId, approvalNodes, remark: '', status: 3, ...more })

  expect(await get()).toMatchObject({ status: 1, canChange: true, signedOtherPartyName: '王院长' })
  const asked = { description: 'contractAudit', remark: encodeURIComponent(contract.title) }
  for (const userName of ['huangyt', 'gaoyh'])
    expect(noticesTo(services, userName).at(-1)).toMatchObject(asked)

  // Auditors who have read the former version can't approve this one.
  const changed = { ...contract, contractId, signedOtherParty: contactsId, amount: 110000 }
  expect((await liu.put('/contract/addOrUpdate', changed)).code).toBe(1000)
  expect((await decide(gao)).msg).toBe('内容已有变化，请刷新后重新审核')
  const round = { approvalNodes: (await get()).auditVoList[0].approvalNodes }
  expect((await decide(gao, round)).code).toBe(1000)
  expect(await get()).toMatchObject({ status: 2, signatoryName: '陆思齐', signedOtherPartyName: '' })
  expect((await liu.put('/contract/addOrUpdate', changed)).msg).toBe('审核已开始，合同不能修改')
  expect((await decide(huang, round)).code).toBe(1000)
  for (const userName of ['liusy', 'chenyn'])
    expect(noticesTo(services, userName).at(-1)).toMatchObject({ title: contract.title, status: 2 })
  expect((await liu.get(`/contract/contractList/${customerId}`)).data[0]).toEqual({
    contractId,
    title: contract.title,
  })
})

it('finds contracts by the day on which they were signed, including the first and the last day', async () => {
  const days = (from: string, to: string) =>
    total(liu, 'contract', {
      customerId,
      signedStartTime: `2025-03-0${from} 18:00:00`,
      signedEndTime: `2025-03-0${to} 08:00:00`,
    })
  expect(await Promise.all([days('4', '5'), days('5', '9'), days('6', '9'), days('1', '4')])).toEqual([
    1, 1, 0, 0,
  ])
})

it('lets only the people involved change a contract', async () => {
  const { data: contractId } = await chen.put('/contract/addOrUpdate', contract)
  const other = await customerCalled('远山物流')
  expect((await zheng.get(`/contract/getContractById/${contractId}`)).data.canChange).toBe(false)
  expect((await zheng.put('/contract/addOrUpdate', { ...contract, contractId })).msg).toBe('您不能修改该合同')
  expect((await zheng.get(`/contract/delContractById/${contractId}`)).msg).toBe('您不能修改该合同')
  const refused = [
    [{ contactsId: await contactOf(other) }, '请选择该客户的联系人'],
    [{ signedOtherParty: await contactOf(other) }, '请选择该客户的联系人'],
    [{ salesman: idOf('lusq') }, '请选择用户'],
    [{ appendix: '[]' }, '请上传合同附件'],
  ] as const
  for (const [more, msg] of refused)
    expect((await liu.put('/contract/addOrUpdate', { ...contract, ...more })).msg).toBe(msg)
  expect((await liu.get(`/contract/delContractById/${contractId}`)).msg).toBe('只能删除无需审核的合同')
})

it('finds contracts by the current name of their customer', async () => {
  const { data: customer } = await liu.get(`/customer/v1/getInfoById/${await customerCalled('北辰制造')}`)
  const renamed = { ...customer, customerName: '瀚海重工' }
  expect((await as('linxm').put('/customer/v1/customerAddOrUpd', renamed)).code).toBe(1000)
  const found = await services.search.find('瀚海重工', services.people.byUserName('zhengkx'), ['合同'])
  expect(found.map(({ title }) => title)).toEqual(['设备维护合同'])
})

it('refuses to overwrite changes that the form has not shown', async () => {
  const { data: quotationId } = await chen.put('/quotation/quotationAddOrUpdBo', {
    ...quotation,
    details: [],
  })
  const read = async () => (await liu.get(`/quotation/getQuotationById/${quotationId}`)).data
  const save = (by: typeof liu, form: object) => by.put('/quotation/quotationAddOrUpdBo', form)
  const earlier = await read()
  expect((await save(chen, { ...earlier, remark: '含安装' })).code).toBe(1000)
  const late = { quotationName: '第二版' }
  expect((await save(liu, { ...earlier, ...late })).msg).toBe('内容已被他人修改，请核对后重新提交')
  expect((await save(liu, { ...(await read()), ...late })).code).toBe(1000)
  expect(await read()).toMatchObject({ ...late, remark: '含安装' })

  // This contract needs no audit.
  const lin = as('linxm')
  const [{ contractId }] = (await lin.post('/contract/contractPage', { ...search, title: '设备维护' })).data
    .list
  const { data: kept } = await lin.get(`/contract/getContractById/${contractId}`)
  expect((await lin.put('/contract/addOrUpdate', { ...kept, amount: 1 })).code).toBe(1000)
  expect((await lin.put('/contract/addOrUpdate', { ...kept, title: '维护' })).msg).toBe(
    '内容已被他人修改，请核对后重新提交',
  )
})

it('calculates a quotation from the catalogue, and refuses changes once an auditor has decided', async () => {
  const [first, second] = (await liu.post('/product/pageProduct', search)).data.list
  const line = { ...first, packagePrice: 1, unitPrice: 4000.005, number: 3, discription: '' }
  const { data: quotationId } = await liu.put('/quotation/quotationAddOrUpdBo', {
    ...quotation,
    details: [line, { ...second, unitPrice: second.packagePrice, number: 1, discription: '' }],
  })
  const get = async () => (await liu.get(`/quotation/getQuotationById/${quotationId}`)).data
  const sold = 12000.02 + second.packagePrice
  const listed = 3 * first.packagePrice + second.packagePrice
  expect(await get()).toMatchObject({
    productNum: 4,
    lumpSum: sold,
    quotationSum: listed,
    discount: `${((100 * sold) / listed).toFixed(2)}%`,
    bidderName: '刘思远',
    status: 1,
  })
  const strange = { ...quotation, details: [{ ...line, packageId: 'x' }] }
  expect((await liu.put('/quotation/quotationAddOrUpdBo', strange)).msg).toBe('请选择产品')
  expect((await zheng.del(`/quotation/delQuotaionById/${quotationId}`)).msg).toBe('您不能修改该报价')

  expect(await total(huang, 'quotation', { queryType: 2, quotationName: '影像' })).toBe(1)
  const [{ approvalNodes }] = (await get()).auditVoList
  const rejection = { quotationId, approvalNodes, status: 4, remark: '价格过低' }
  expect((await huang.put('/quotation/quotationStatusChange', rejection)).code).toBe(1000)
  expect(textsTo(services, 'liusy').at(-1)).toMatch(/^您的报价“.+”已被驳回，原因：价格过低$/)
  expect(await total(huang, 'quotation', { queryType: 3, quotationName: '影像' })).toBe(1)
  const again = { ...quotation, quotationId, details: [] }
  expect((await liu.put('/quotation/quotationAddOrUpdBo', again)).msg).toBe('审核已开始，报价不能修改')
})

it('lets people correct and delete quotations that need no audit', async () => {
  const table = auditorRecords(services)
  table.remove(table.find({ where: { kind: 'quotation' } })!.id)
  const { data: quotationId } = await liu.put('/quotation/quotationAddOrUpdBo', { ...quotation, details: [] })
  const correction = { ...quotation, quotationId, quotationName: '新价', details: [] }
  expect((await liu.put('/quotation/quotationAddOrUpdBo', correction)).code).toBe(1000)
  const { data } = await liu.get(`/quotation/getQuotationById/${quotationId}`)
  expect(data).toMatchObject({ status: 0, quotationName: '新价' })
  expect((await liu.del(`/quotation/delQuotaionById/${quotationId}`)).code).toBe(1000)
})

it.each([
  ['contract', 'title', '/contract/addOrUpdate', contract],
  ['quotation', 'quotationName', '/quotation/quotationAddOrUpdBo', { ...quotation, details: [] }],
] as const)('keeps one %s when its form is resubmitted with another %s', async (kind, field, path, form) => {
  const { put } = liu.lossyForm()
  const { data: id } = await put(path, { ...form, [field]: '初稿' })
  expect((await put(path, { ...form, [field]: '弱网' })).data).toBe(id)
  expect(await Promise.all(['初稿', '弱网'].map(name => total(liu, kind, { [field]: name })))).toEqual([0, 1])
})

it('refuses to delete a contract that other records use', async () => {
  const lin = as('linxm')
  const { list } = (await lin.post('/contract/contractPage', { ...search, title: '设备维护' })).data
  const [{ contractId, status }] = list
  expect(status).toBe(0)
  let isUsed = true
  contractsOf(services).addUsageCheck(id => isUsed && id === contractId)
  expect((await lin.get(`/contract/delContractById/${contractId}`)).msg).toBe('已有订单关联该合同，不能删除')
  isUsed = false
  expect((await lin.get(`/contract/delContractById/${contractId}`)).code).toBe(1000)
})

it('tells the successor of a leaver how the audits of a contract and a quotation have ended', async () => {
  const [sun, lin] = ['sunrx', 'linxm']
  const table = auditorRecords(services)
  const { companyId } = services.people.byUserName(lin)
  table.insert({ kind: 'quotation', auditors: ['市场经理'], copies: [] }, { companyId })
  const own = { salesman: idOf(sun), bidder: idOf(sun) }
  const add = async (path: string, form: object) => (await as(sun).put(path, { ...form, ...own })).data
  const contractId = await add('/contract/addOrUpdate', contract)
  const quotationId = await add('/quotation/quotationAddOrUpdBo', { ...quotation, details: [] })
  services.people.leave(idOf(sun))
  await services.jobQueue.settle()
  const rejection = { approvalNodes: '1', status: 4, remark: '价格过低' }
  await huang.put('/contract/contractStatusChange', { contractId, ...rejection })
  await huang.put('/quotation/quotationStatusChange', { quotationId, ...rejection })
  expect(noticesTo(services, lin)).toContainEqual(expect.objectContaining({ contractId, status: 3 }))
  expect(textsTo(services, lin).at(-1)).toBe('您的报价“影像设备报价”已被驳回，原因：价格过低')
})
