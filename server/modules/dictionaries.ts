import { Hono } from 'hono'
import { z } from 'zod'
import { listQuery, ok, query, okRows } from '../http/responses'
import { customerSources, customerTypes } from '../dictionaries/customers'
import { dictionaries } from '../dictionaries/dictionaries'
import { regions } from '../dictionaries/regions'
import { pageOf } from '../storage/records'
import type { RouteEnv, Services } from '../services'

const entriesQuery = listQuery({ dictType: z.string().optional() })
const entriesOf = (type = '') => dictionaries.get(type) ?? []

/** The registration form needs the industries before the user has signed in. */
export const openRoutes = () =>
  new Hono<RouteEnv>().get('/system/dict/data/list', c => {
    const { dictType, pageNum, pageSize = 1000 } = query(c, entriesQuery)
    return okRows(c, pageOf(entriesOf(dictType), { pageNum, pageSize }))
  })

export const routes = ({ settings }: Services) =>
  new Hono<RouteEnv>()
    .get('/system/dict/data/infoList', c => ok(c, entriesOf(c.req.query('dictType'))))
    .get('/system/dict/data/getAllRegion', c => ok(c, regions))
    .get('/tCustomerSource/getTCustomerSource', c => ok(c, customerSources))
    .get('/tCustomerType/getTCustomerType', c => ok(c, customerTypes))
    .get('/sys/params/v1/list', c => {
      const params = { QDXV: settings.serviceMarketCompany }
      const list = Object.entries(params)
        .filter(([name, value]) => value && name === c.req.query('configName'))
        .map(([configName, configValue]) => ({ configName, configValue }))
      return okRows(c, { list, total: list.length })
    })
