import { Hono } from 'hono'
import { body, change, ok, query } from '../http/responses'
import { contactForm, contactSearch, contactsOf } from '../crm/contacts'
import { seedContacts } from '../crm/contactSamples'
import { followUpForm, followUpSearch, followUpsOf } from '../crm/followUps'
import { seedIntentions } from '../crm/intentionSamples'
import { intentionForm, intentionSearch, intentionsOf } from '../crm/intentions'
import type { RouteEnv, Services } from '../services'

export function routes(services: Services) {
  const contacts = contactsOf(services)
  const followUps = followUpsOf(services)
  const intentions = intentionsOf(services)

  return new Hono<RouteEnv>()
    .get('/customerPersonnel/customerPersonnels', c =>
      ok(c, contacts.list(c.get('user'), query(c, contactSearch))),
    )
    .get('/customerPersonnel/personDetail/:id', c =>
      ok(c, { data: contacts.get(c.get('user'), c.req.param('id')) }),
    )
    .put('/customerPersonnel/customerPersonnelAddOrUdp', async c => {
      const form = await body(c, contactForm)
      return change(c, () => contacts.save(c.get('user'), form), {
        onResubmit: customerPersonnelId => contacts.save(c.get('user'), { ...form, customerPersonnelId }),
      })
    })
    .get('/customerFollowRecord/page', c => ok(c, followUps.list(c.get('user'), query(c, followUpSearch))))
    .put('/customerFollowRecord/addOrUdp', async c => {
      const form = await body(c, followUpForm)
      return change(c, () => followUps.save(c.get('user'), form), {
        onResubmit: customerFollowRecordId =>
          followUps.save(c.get('user'), { ...form, customerFollowRecordId }),
      })
    })
    .delete('/customerFollowRecord/delete/:id', c =>
      change(c, () => followUps.remove(c.get('user'), c.req.param('id'))),
    )
    .post('/product/productIntention', async c =>
      ok(c, intentions.list(c.get('user'), await body(c, intentionSearch))),
    )
    .get('/product/productIntentionDetail', c => {
      const { customerId, productId } = query(c, intentionForm.pick({ customerId: true, productId: true }))
      return ok(c, intentions.get(c.get('user'), customerId, productId))
    })
    .put('/product/intentionAddOrUpd', async c => {
      const form = await body(c, intentionForm)
      return change(c, () => intentions.save(c.get('user'), form))
    })
}

export const companyMigrations = {
  'customer contact samples': seedContacts,
  'product intention samples': seedIntentions,
}
