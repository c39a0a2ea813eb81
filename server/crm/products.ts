import { z } from 'zod'
import type { CrmPackage, CrmProduct } from '../../src/api/records/crm'
import type { SessionUser } from '../../src/api/records/session'
import { listQuery, Refused } from '../http/responses'
import { id } from '../http/fields'
import { Records, type Stored } from '../storage/records'
import { defineDomain, type Services } from '../services'
import { customersOf } from './customers'

export const productSearch = listQuery({
  productId: id.optional(),
  productName: z.string().max(100).optional(),
  sku: z.string().max(100).optional(),
  /** If set, products that the customer already intends to buy are left out. */
  isExcludeIntentionProduct: z.coerce.number().optional(),
  customerId: id.optional(),
})
type ProductSearch = z.output<typeof productSearch>

type Product = Omit<CrmProduct, 'productId'>
/** A variant of a product that can be bought. Includes the product's name and picture, for lists. */
type Package = Omit<CrmPackage, 'packageId'>

export class Products {
  readonly records
  readonly packages

  constructor(services: Services) {
    const { db, access, people, search } = services
    this.records = new Records<Product>(db, 'product', {
      searchTexts: ({ productName, price, remark }) => [productName, `${price} 元`, remark],
    })
    this.packages = new Records<Package>(db, 'product package', {
      fields: ['productId', 'productName', 'sku'],
    })
    access.add('product', {
      find: id => this.records.get(id) ?? this.packages.get(id),
      read: ({ companyId }, me) => companyId === me.companyId && people.isColleague(me.userId, companyId),
      change: () => false,
    })
    search.add('产品', { records: this.records, readable: customersOf(services).readable })
  }

  /** Lists the packages (variants) of one product, or of all products but `excludedIds`. */
  page(
    { companyId }: SessionUser,
    { productId, productName, sku, ...page }: ProductSearch,
    excludedIds: string[] = [],
  ) {
    const includedIds = excludedIds.length
      ? this.records.ids({ companyId }).filter(id => !excludedIds.includes(id))
      : undefined
    const { list, total } = this.packages.page(page, {
      companyId,
      where: {
        productId: productId ?? includedIds,
        productName: { contains: productName },
        sku: { contains: sku },
      },
      isOldestFirst: true,
    })
    return { list: list.map(this.show), total }
  }

  private show = ({ id, ...fields }: Stored<Package>): CrmPackage => ({ ...fields, packageId: id })

  package(companyId: string, id: string) {
    const stored = this.packages.get(id)
    return stored?.companyId === companyId ? this.show(stored) : undefined
  }

  get({ companyId }: SessionUser, id: string): CrmProduct {
    const product = this.records.get(id)
    if (product?.companyId !== companyId) throw new Refused('该产品不存在')
    return { ...product, productId: id }
  }
}

export const productsOf = defineDomain((services: Services) => new Products(services))
