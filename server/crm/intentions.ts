import { z } from 'zod'
import type { CrmIntentionProduct } from '../../src/api/records/crm'
import type { SessionUser } from '../../src/api/records/session'
import { listQuery, Refused } from '../http/responses'
import { id, oneOf, text } from '../http/fields'
import { Records, type Stored } from '../storage/records'
import { defineDomain, type Services } from '../services'
import { customersOf, type Customers } from './customers'
import { registerCustomerRecords } from './customerRecords'
import { productsOf, type Products } from './products'

export const intentionForm = z.object({
  customerId: id,
  productId: id,
  intentionLevel: oneOf(1, 2, 3),
  intentionRemark: text(2000),
})
type Intention = z.output<typeof intentionForm>

export const intentionSearch = listQuery({
  customerId: id.optional(),
  productName: text(100),
  intentionLevel: z.coerce.number().optional(),
})

/**
 * Products that customers may want to buy. All colleagues may read them. `canManageCustomer` says who may change
 * them.
 */
class Intentions {
  readonly records

  constructor(
    private readonly services: Services,
    private readonly customers: Customers,
    private readonly products: Products,
  ) {
    this.records = new Records<Intention>(services.db, 'product-intention', {
      fields: ['customerId', 'productId', 'intentionLevel'],
      searchTexts: ({ customerId, productId, intentionRemark }) => [
        `${customers.nameOf(customerId)}意向产品`,
        products.records.get(productId)?.productName ?? '',
        intentionRemark,
      ],
    })
    registerCustomerRecords(services, '意向产品', this.records)
  }

  list(
    me: SessionUser,
    { customerId, productName, intentionLevel, ...page }: z.output<typeof intentionSearch>,
  ) {
    if (customerId) this.customers.find(me, customerId)
    const products = this.products.records
    const companyId = me.companyId
    const productId = productName
      ? products.ids({ companyId, where: { productName: { contains: productName } } })
      : undefined
    const { list, total } = this.records.page(page, {
      companyId,
      where: { customerId, productId, intentionLevel },
    })
    const productsById = new Map(
      products.getMany(list.map(each => each.productId)).map(each => [each.id, each]),
    )
    return { list: list.map(intention => this.show(intention, productsById.get(intention.productId))), total }
  }

  private show(
    { id, ...intention }: Stored<Intention>,
    product = this.products.records.get(intention.productId),
  ): CrmIntentionProduct {
    const { productTypeId = '', productName = '', remark = '', price = 0, picture = '' } = product ?? {}
    return { ...intention, productIntentionLevelId: id, productTypeId, productName, remark, price, picture }
  }

  private find = (customerId: string, productId: string) =>
    this.records.find({ where: { customerId, productId } })

  get(me: SessionUser, customerId: string, productId: string) {
    const intention = this.find(this.customers.find(me, customerId).id, productId)
    if (!intention) throw new Refused('该意向产品不存在')
    return this.show(intention)
  }

  intendedProductIds = (me: SessionUser, customerId: string) =>
    this.records
      .list({ where: { customerId: this.customers.find(me, customerId).id } })
      .map(({ productId }) => productId)

  /** A customer has at most one intention to buy for each product. Saving it again replaces it. */
  save(me: SessionUser, form: Intention) {
    const customer = this.customers.findToManage(me, form.customerId)
    this.products.get(me, form.productId)
    const existing = this.find(customer.id, form.productId)
    if (existing) this.records.change(existing.id, form)
    else
      this.records.insert(form, {
        companyId: customer.companyId,
        ownerId: me.userId,
        createdAt: this.services.now(),
      })
  }
}

export const intentionsOf = defineDomain(
  (services: Services) => new Intentions(services, customersOf(services), productsOf(services)),
)
