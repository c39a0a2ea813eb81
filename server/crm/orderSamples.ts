import { formatDate } from '../../src/app/formatting/dates'
import { forSamples, type Services } from '../services'
import { contactsOf } from './contacts'
import { contractsOf } from './contracts'
import { customersOf } from './customers'
import { ordersOf } from './orders'
import { paymentsOf } from './payments'
import { productsOf } from './products'
import { writeSampleFile } from './writeSampleFile'

const day = 86_400_000

/** How far an order has come: audit, payment plan, payments, end. */
type Stage = 'waiting' | 'rejected' | 'passed' | 'planned' | 'paying' | 'done' | 'cancelled'

/** Customer, name, seller, lines (stock code, quantity, price), days ago, and stage. */
const samples: [string, string, string, [string, number, number][], number, Stage][] = [
  [
    '启明医疗',
    '会议室改造一期',
    'liusy',
    [
      ['MP-86-Y', 4, 12500],
      ['SV-1', 4, 500],
    ],
    75,
    'done',
  ],
  ['启明医疗', '会议室改造二期', 'liusy', [['VC-L', 4, 6500]], 22, 'paying'],
  ['绿野酒店', '备用投屏器', 'linxm', [['WP-4', 3, 1399]], 14, 'cancelled'],
  ['远山物流', '首批视频会议终端', 'zhengkx', [['VC-S', 20, 2480]], 10, 'planned'],
  ['绿野酒店', '大堂看板', 'linxm', [['MP-65', 6, 4799]], 6, 'passed'],
  ['绿野酒店', '宴会厅投屏', 'linxm', [['WP-1', 6, 299]], 3, 'rejected'],
  ['云帆教育', '两校区试用', 'liusy', [['MP-65', 2, 4799]], 1, 'waiting'],
]

export function seedOrders(services: Services, companyId: string) {
  const { people, now, filesFolder } = services
  if (!people.hasSamplePeople(companyId)) return
  let clock = now()
  const sampleServices = forSamples(services, () => clock)
  const orders = ordersOf(sampleServices)
  const payments = paymentsOf(sampleServices)
  const today = () => formatDate(clock, 'YYYY-MM-DD')

  for (const [index, [customerName, orderName, sellerName, lines, days, stage]] of samples.entries()) {
    const customer = customersOf(sampleServices).records.find({ companyId, where: { customerName } })
    const ofCustomer = { companyId, where: { customerId: customer?.id } }
    const contact = customer && contactsOf(sampleServices).records.find(ofCustomer)
    const contract = customer && contractsOf(sampleServices).records.find(ofCustomer)
    if (!contact || !contract) continue
    const seller = people.byUserName(sellerName)
    clock = now() - days * day
    const id = orders.save(seller, {
      isStorageStatus: 0,
      orderInfoId: '',
      orderName,
      platformCode: 1,
      orderCode: `DD${1001 + index}`,
      customerId: customer.id,
      customerUserId: contact.id,
      orderDetailList: lines.map(([sku, number, unitPrice]) => ({
        packageId: productsOf(sampleServices).packages.find({ companyId, where: { sku } })!.id,
        number,
        unitPrice,
        discription: '',
      })),
      signingTime: today(),
      startTime: today(),
      endTime: formatDate(clock + 365 * day, 'YYYY-MM-DD'),
      paymentMethod: 2,
      orderStatus: 1,
      contractId: contract.id,
      annex: '',
      remark: '',
    })
    if (stage === 'waiting') continue
    const { audit, orderAmount } = orders.records.get(id)!
    for (const { auditor } of audit.entries)
      orders.decide(people.user(auditor)!, id, {
        approvalNodes: String(audit.round),
        status: stage === 'rejected' ? 4 : 3,
        remark: stage === 'rejected' ? '请先签订合同' : '',
      })
    if (stage === 'cancelled') orders.cancel(seller, id)
    if (!['planned', 'paying', 'done'].includes(stage)) continue
    payments.addPlan(seller, {
      orderInfoId: id,
      planName: `${orderName}回款`,
      collectionAmount: orderAmount,
      planCollectionTime: formatDate(clock + 30 * day, 'YYYY-MM-DD'),
      period: 1,
      collectionMethod: 2,
      remark: '',
      isReminder: 0,
      reminderIds: [],
      reminderTimes: [],
    })
    for (const part of stage === 'planned' ? [] : stage === 'done' ? [0.4, 0.6] : [0.4]) {
      clock += 15 * day
      payments.pay(seller, {
        orderCollectionPlanId: id,
        collectionAmount: orderAmount * part,
        collectionTime: today(),
        collectionMethod: 2,
        remark: '',
        credential: writeSampleFile(filesFolder, '银行回单', `${orderName}：${orderAmount * part} 元`),
      })
    }
    if (stage === 'done') orders.finish(seller, id)
  }
}
