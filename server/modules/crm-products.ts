import { Hono } from 'hono'
import { body, ok } from '../http/responses'
import { intentionsOf } from '../crm/intentions'
import { productSearch, productsOf } from '../crm/products'
import { orderPlatforms } from '../dictionaries/customers'
import type { RouteEnv, Services } from '../services'

export function routes(services: Services) {
  const products = productsOf(services)

  return new Hono<RouteEnv>()
    .post('/product/pageProduct', async c => {
      const search = await body(c, productSearch)
      const user = c.get('user')
      const intended =
        search.isExcludeIntentionProduct && search.customerId
          ? intentionsOf(services).intendedProductIds(user, search.customerId)
          : []
      const page = products.page(user, search, intended)
      // The app's type has the list in `data.data`.
      return ok(c, { ...page, data: page })
    })
    .get('/product/productById/:id', c => ok(c, products.get(c.get('user'), c.req.param('id'))))
    .get('/orderPlatform/getOrderPlatform', c => ok(c, orderPlatforms))
}
