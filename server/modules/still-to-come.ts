import { Hono } from 'hono'
import { ok } from '../answers'
import type { CompanyEnv } from '../services'

/**
 * Counts and lists that the tabs show of features still to come: empty, in the form the app reads.
 * A feature that brings its own route takes its line away here.
 */
export const routes = () =>
  new Hono<CompanyEnv>()
    .post('/repository/v2/queryList', c => ok(c, { list: [], total: 0, unreadCount: 0 }))
    .get('/smarkSpace/list', c => ok(c, { list: [], total: 0 }))
