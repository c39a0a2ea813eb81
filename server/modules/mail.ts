import { Hono } from 'hono'
import { body, change, validate, ok, okStream, query } from '../http/responses'
import { batchIds } from '../http/fields'
import { mailsOf } from '../mail/mails'
import { authCodeHelp, companyMailType, authCodeHelpPath, platforms } from '../mail/platforms'
import {
  accountForm,
  accountsQuery,
  changedAccount,
  mailForm,
  mailsQuery,
  stateChange,
} from '../mail/requests'
import { seedMails } from '../mail/seed'
import { memoize } from '../people'
import { writtenPage } from '../plainPage'
import type { RouteEnv, Services } from '../services'
import { serverAddress } from '../settings'

/** Caches a value for each company until `changes` returns another value, since computing it takes long. */
function memoizeWhileUnchanged<Value>(changes: () => unknown, compute: (companyId: string) => Value) {
  let lastChanges: unknown
  let cached = memoize(compute)
  return (companyId: string) => {
    if (lastChanges !== changes()) cached = memoize(compute)
    lastChanges = changes()
    return cached(companyId)
  }
}

/** Mail between accounts that users have added on this server. */
export function routes(services: Services) {
  const { people, settings } = services
  const mails = mailsOf(services)
  const { accounts, contacts } = mails

  const treeOf = memoizeWhileUnchanged(
    () => people.changes,
    companyId => people.tree(companyId),
  )
  const contactsOf = memoizeWhileUnchanged(
    () => contacts.changes,
    companyId => JSON.stringify(contacts.companyGroups(treeOf(companyId))),
  )

  return new Hono<RouteEnv>()
    .get('/email/emailPlatform/typeList', c => {
      const server = serverAddress(settings, c.req)
      return ok(
        c,
        platforms.map(({ authCodeDetail, ...platform }) => ({
          ...platform,
          authCodeDetail: authCodeDetail && server + authCodeDetail,
        })),
      )
    })
    .get('/email/emailUser/userCombo', c => ok(c, accounts.all(c.get('user'))))
    .get('/email/emailUser/list', c => ok(c, accounts.page(c.get('user'), query(c, accountsQuery))))
    .get('/email/emailUser/userList', c => ok(c, accounts.senders(c.get('user'))))
    .get('/email/emailUser/liaisonCombo', async c => {
      const user = c.get('user')
      await people.preloadTree(user.companyId)
      const company = people.isColleague(user.userId, user.companyId)
        ? contactsOf(user.companyId)
        : JSON.stringify(contacts.companyGroups(people.visitorTree(user.userId)))
      const common = JSON.stringify(contacts.recent(user))
      return okStream(c, [`{"common":${common},"company":${company}}`])
    })
    .get('/email/emailUser/:id', c => ok(c, accounts.get(c.get('user'), c.req.param('id'))))
    .post('/email/emailUser', async c => {
      const form = await body(c, accountForm)
      return change(c, () => accounts.save(c.get('user'), form), {
        onResubmit: id => accounts.save(c.get('user'), form, id),
      })
    })
    .put('/email/emailUser', async c => {
      const { id, ...form } = await body(c, changedAccount)
      return change(c, () => accounts.save(c.get('user'), form, id))
    })
    .delete('/email/emailUser/:id', c => change(c, () => accounts.remove(c.get('user'), c.req.param('id'))))

    .get('/email/emailBox/list', c => ok(c, mails.list(c.get('user'), query(c, mailsQuery))))
    .get('/email/emailBox/getUserEmailCount', c => ok(c, mails.countUnread(c.get('user'))))
    .get('/email/emailBox/:id', c =>
      ok(c, mails.get(c.get('user'), c.req.param('id'), serverAddress(settings, c.req))),
    )
    .post('/email/emailBox', async c => {
      const form = await body(c, mailForm)
      return change(c, () => mails.save(c.get('user'), form), {
        onResubmit: ({ id }) => mails.resubmit(c.get('user'), id, form),
      })
    })
    .put('/email/emailBox', async c => {
      const form = await body(c, stateChange)
      return change(c, () =>
        'status' in form
          ? accounts.setStatus(c.get('user'), form.id, form.status)
          : mails.markRead(c.get('user'), form.id),
      )
    })
    .delete('/email/emailBox/:ids', c =>
      change(c, () => mails.remove(c.get('user'), validate(c.req.param('ids'), batchIds))),
    )
}

export const pages = () => new Hono().get(authCodeHelpPath, c => writtenPage(c, authCodeHelp))

export const companyMigrations = {
  'mail samples': seedMails,
  'domains of company mail'(services: Services, companyId: string) {
    const { accounts } = mailsOf(services)
    for (const { address } of accounts.records.list({
      companyId,
      where: { emailType: companyMailType },
    }))
      accounts.addDomain(companyId, address)
  },
}
