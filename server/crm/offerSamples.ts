import { formatDate } from '../../src/app/formatting/dates'
import { newRound } from '../audit'
import { forSamples, type Services } from '../services'
import { contactsOf } from './contacts'
import { contractsOf, type Contracts } from './contracts'
import { customersOf } from './customers'
import { productsOf } from './products'
import { quotationsOf, type Quotations } from './quotations'
import { writeSampleFile } from './writeSampleFile'

const day = 86_400_000

type Outcome = 'none' | 'waiting' | 'underway' | 'passed' | 'rejected'

/** Customer, name, seller, content, days ago, and the outcome of the audit. */
type Sample<Content> = [string, string, string, Content, number, Outcome]

/** `Content` is the amount. */
const contracts: Sample<number>[] = [
  ['启明医疗', '会议室改造合同', 'liusy', 86000, 24, 'passed'],
  ['远山物流', '视频会议年度合同', 'zhengkx', 158000, 12, 'underway'],
  ['云帆教育', '两校区试用合同', 'liusy', 12000, 6, 'waiting'],
  ['北辰制造', '设备维护合同', 'linxm', 36000, 5, 'none'],
  ['绿野酒店', '宴会厅投屏合同', 'linxm', 23000, 3, 'rejected'],
]

/** `Content` is a list of stock codes, quantities and prices. */
const quotations: Sample<[string, number, number][]>[] = [
  [
    '启明医疗',
    '会议室改造报价',
    'liusy',
    [
      ['MP-86-Y', 4, 12500],
      ['VC-L', 4, 6500],
    ],
    30,
    'passed',
  ],
  ['远山物流', '视频会议报价', 'zhengkx', [['VC-S', 20, 2480]], 18, 'waiting'],
  [
    '云帆教育',
    '两校区试用报价',
    'liusy',
    [
      ['MP-65', 2, 4799],
      ['WP-4', 1, 1399],
    ],
    9,
    'waiting',
  ],
  ['绿野酒店', '宴会厅投屏报价', 'linxm', [['WP-1', 6, 299]], 4, 'rejected'],
]

export function seedOffers(services: Services, companyId: string) {
  const { people, now, filesFolder } = services
  if (!people.hasSamplePeople(companyId)) return
  let clock = now()
  const sampleServices = forSamples(services, () => clock)
  const customerIdOf = (customerName: string) =>
    customersOf(sampleServices).records.find({ companyId, where: { customerName } })?.id ?? ''

  function decideAudit(offers: Contracts | Quotations, id: string, outcome: Outcome) {
    const auditors = offers.get(people.byUserName('zhoumy'), id).auditVoList
    const decided = { none: 0, waiting: 0, underway: 1, passed: auditors.length, rejected: 1 }[outcome]
    for (const { approvalPersonId, approvalNodes } of auditors.slice(0, decided))
      offers.decide(people.user(approvalPersonId)!, id, {
        approvalNodes: String(approvalNodes),
        status: outcome === 'rejected' ? 4 : 3,
        remark: outcome === 'rejected' ? '请补充验收条款' : '',
      })
  }

  for (const [customerName, quotationName, bidder, lines, days, outcome] of quotations) {
    const customerId = customerIdOf(customerName)
    if (!customerId) continue
    clock = now() - days * day
    const details = lines.map(([sku, number, unitPrice]) => {
      const { id } = productsOf(sampleServices).packages.find({ companyId, where: { sku } })!
      return { packageId: id, number, unitPrice, discription: '' }
    })
    const seller = people.byUserName(bidder)
    const form = { quotationId: '', quotationName, customerId, bidder: seller.userId, details, remark: '' }
    decideAudit(quotationsOf(sampleServices), quotationsOf(sampleServices).save(seller, form), outcome)
  }

  for (const [index, [customerName, title, salesman, amount, days, outcome]] of contracts.entries()) {
    const customerId = customerIdOf(customerName)
    const contact = contactsOf(sampleServices).records.find({ where: { customerId } })
    if (!contact) continue
    clock = now() - days * day
    const seller = people.byUserName(salesman)
    const id = contractsOf(sampleServices).save(seller, {
      contractId: '',
      title,
      contractCode: `HT${1001 + index}`,
      salesman: seller.userId,
      customerId,
      contactsId: contact.id,
      contractType: '1',
      appendix: writeSampleFile(filesFolder, title, `金额：${amount} 元`),
      signedOtherParty: contact.id,
      ourSignatory: people.byUserName('zhoumy').userId,
      contactInfoSignatory: contact.phoneNumber,
      dateSigned: formatDate(clock, 'YYYY-MM-DD'),
      paymentMethod: '验收后 30 天内付清',
      paymentDate: formatDate(clock + 60 * day, 'YYYY-MM-DD'),
      amount,
    })
    decideAudit(contractsOf(sampleServices), id, outcome)
    if (outcome === 'none')
      contractsOf(sampleServices).records.change(id, {
        audit: newRound({ rule: 'all', auditorIds: [] }),
        auditStatus: 0,
      })
  }
}
