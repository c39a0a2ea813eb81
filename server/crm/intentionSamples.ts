import type { Services } from '../services'
import { customersOf } from './customers'
import { intentionsOf } from './intentions'
import { productsOf } from './products'

/** Customer, product, level of interest, and reason. */
const samples: [string, string, 1 | 2 | 3, string][] = [
  ['启明医疗', '会议平板', 2, '示教室两台，要能书写'],
  ['启明医疗', '视频会议终端', 1, '远程会诊用'],
  ['远山物流', '视频会议终端', 3, ''],
  ['云帆教育', '无线投屏器', 1, '先试用两只'],
  ['北辰制造', '会议平板', 2, '车间看板'],
]

export function seedIntentions(services: Services, companyId: string) {
  if (!services.people.hasSamplePeople(companyId)) return
  for (const [customerName, productName, intentionLevel, intentionRemark] of samples) {
    const customer = customersOf(services).records.find({ companyId, where: { customerName } })
    const product = productsOf(services).records.find({ companyId, where: { productName } })
    if (!customer || !product) continue
    intentionsOf(services).records.insert(
      { customerId: customer.id, productId: product.id, intentionLevel, intentionRemark },
      { companyId, ownerId: customer.follower || customer.createId, createdAt: services.now() },
    )
  }
}
