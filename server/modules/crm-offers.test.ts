import { expect, it } from 'vitest'
import { noticesTo, openCompany } from '../testing'

const { services, as } = await openCompany()
// Liu sells, Huang and Gao audit contracts, Zheng has nothing to do with them.
const [liu, zheng, huang, gao, chen] = ['liusy', 'zhengkx', 'huangyt', 'gaoyh', 'chenyn'].map(as)
const idOf = (userName: string) => services.people.called(userName).userId

const page = { pageNum: 1, pageSize: 10, queryType: 5 }
const customers = (await liu.post('/customer/v1/customerPage', page)).data.list
const customerId = customers.find(
  (each: { customerName: string }) => each.customerName === '启明医疗',
).customerId

const appendix = JSON.stringify([{ uid: 1, name: '合同.pdf', url: `/files/${'a'.repeat(32)}.pdf` }])
const contract = {
  title: '影像设备年度合同',
  contractCode: 'HT2001',
  salesman: idOf('liusy'),
  customerId,
  contactsId: '1',
  contractType: '1',
  appendix,
  signedOtherParty: '王院长',
  ourSignatory: idOf('zhoumy'),
  contactInfoSignatory: '021-6288',
  dateSigned: '2025-03-05',
  paymentMethod: '分三期',
  paymentDate: '2025-04-01',
  amount: 120000,
  status: 1,
}

it('has a contract passed by both auditors, and tells who made it and who sells', async () => {
  const { data: contractId } = await chen.put('/contract/addOrUpdate', contract)
  const get = async (by = liu) => (await by.get(`/contract/getContractById/${contractId}`)).data
  const decide = async (by: typeof liu, more = {}) => {
    const [{ approvalNodes }] = (await get()).auditVoList
    return by.put('/contract/contractStatusChange', {
      contractId,
      approvalNodes,
      remark: '',
      status: 3,
      ...more,
    })
  }
  expect(await get()).toMatchObject({ status: 1, canChange: true, signedOtherPartyName: '王院长' })
  expect(await get(zheng)).toMatchObject({ canChange: false, salesmanName: '刘思远' })
  for (const userName of ['huangyt', 'gaoyh'])
    expect(noticesTo(services, userName).at(-1)).toMatchObject({
      description: 'contractAudit',
      createBy: encodeURIComponent('陈一诺'),
    })

  expect((await decide(gao)).code).toBe(1000)
  expect((await get()).status).toBe(2)
  expect((await liu.put('/contract/addOrUpdate', { ...contract, contractId })).msg).toBe(
    '审核已开始，合同不能修改',
  )
  expect((await decide(huang)).code).toBe(1000)
  for (const userName of ['liusy', 'chenyn'])
    expect(noticesTo(services, userName).at(-1)).toMatchObject({
      title: contract.title,
      status: 2,
      contractId,
    })
})
