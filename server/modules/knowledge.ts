import { Hono } from 'hono'
import { ok } from '../answers'
import type { CompanyEnv } from '../services'

/** The knowledge base of the company. It has no articles yet, so nobody has unread ones. */
export const routes = () =>
  new Hono<CompanyEnv>().post('/repository/v2/queryList', c => ok(c, { list: [], total: 0, unreadCount: 0 }))
