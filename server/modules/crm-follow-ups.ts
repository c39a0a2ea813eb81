import { Hono } from 'hono'
import { body, change, ok, query } from '../answers'
import { contactForm, contactSearch, contactsOf } from '../crm/contacts'
import { seedContacts } from '../crm/contactSamples'
import { followUpForm, followUpSearch, followUpsOf } from '../crm/followUps'
import type { CompanyEnv, Services } from '../services'

/** What a customer's follower keeps beside it: its contacts and follow-ups. */
export function routes(services: Services) {
  const contacts = contactsOf(services)
  const followUps = followUpsOf(services)

  return new Hono<CompanyEnv>()
    .get('/customerPersonnel/customerPersonnels', c =>
      ok(c, contacts.list(c.get('user'), query(c, contactSearch))),
    )
    .get('/customerPersonnel/personDetail/:id', c =>
      ok(c, { data: contacts.get(c.get('user'), c.req.param('id')) }),
    )
    .put('/customerPersonnel/customerPersonnelAddOrUdp', async c => {
      const form = await body(c, contactForm)
      return change(c, () => contacts.save(c.get('user'), form))
    })
    .get('/customerFollowRecord/page', c => ok(c, followUps.list(c.get('user'), query(c, followUpSearch))))
    .put('/customerFollowRecord/addOrUdp', async c => {
      const form = await body(c, followUpForm)
      return change(c, () => followUps.save(c.get('user'), form))
    })
    .delete('/customerFollowRecord/delete/:id', c =>
      change(c, () => followUps.remove(c.get('user'), c.req.param('id'))),
    )
}

export const companySteps = { 'customer contact samples': seedContacts }
