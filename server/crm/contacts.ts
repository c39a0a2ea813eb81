import { z } from 'zod'
import type { CrmContact, ListedContact } from '../../src/api/records/crm'
import type { SessionUser } from '../../src/api/records/session'
import { Refused } from '../http/responses'
import { files, requiredText, id, idOrNone, oneOf, text } from '../http/fields'
import { Records, type Stored } from '../storage/records'
import { defineDomain, type Services } from '../services'
import { customersOf, type Customers } from './customers'
import { registerCustomerRecords } from './customerRecords'
import { upToOrNone } from './commonFields'

export const contactForm = z.object({
  customerPersonnelId: idOrNone,
  customerId: id,
  personnelName: requiredText(50),
  phoneNumber: requiredText(20),
  email: text(100),
  sex: oneOf(1, 2),
  hometown: text(100),
  weChat: text(50),
  age: upToOrNone(150),
  position: text(50),
  isResign: oneOf(1, 2),
  businessCard: files,
  photo: files,
  workingExperience: text(2000),
  hobby: text(2000),
  taboo: text(2000),
  commonProblem: text(2000),
  docking: text(2000),
  precautions: text(2000),
  directions: text(2000),
  personType: oneOf(1, 2),
})
type ContactForm = z.output<typeof contactForm>
export type Contact = Omit<ContactForm, 'customerPersonnelId'>

export const contactSearch = z.object({ customerId: idOrNone, personnelName: text(50) })

/** Contacts of the customers. All colleagues may read them. `canManageCustomer` says who may change them. */
export class Contacts {
  readonly records
  private readonly find

  constructor(
    private readonly services: Services,
    private readonly customers: Customers,
  ) {
    this.records = new Records<Contact>(services.db, 'customer-contact', {
      fields: ['customerId', 'personnelName'],
      searchTexts: ({ personnelName, position, phoneNumber, customerId, directions }) => [
        personnelName,
        customers.nameOf(customerId),
        position,
        phoneNumber,
        directions,
      ],
    })
    this.find = registerCustomerRecords(services, '联系人', this.records)
    customers.addCount('personnelNumber', this.records)
  }

  list(me: SessionUser, { customerId, personnelName }: z.output<typeof contactSearch>): ListedContact[] {
    if (!customerId) return []
    const { id } = this.customers.find(me, customerId)
    return this.records
      .pluck(['personnelName', 'phoneNumber', 'photo'], {
        where: { customerId: id, personnelName: { contains: personnelName } },
      })
      .map(({ id, ...contact }) => ({ ...contact, customerPersonnelId: id }))
  }

  get = (me: SessionUser, id: string) => this.show(this.find(me, id))

  private show = ({ id, ...contact }: Stored<Contact>): CrmContact => ({
    ...contact,
    customerPersonnelId: id,
  })

  save(me: SessionUser, { customerPersonnelId, customerId, ...form }: ContactForm) {
    if (customerPersonnelId) {
      const contact = this.find(me, customerPersonnelId)
      this.customers.findToManage(me, contact.customerId)
      this.records.change(contact.id, form)
      return contact.id
    }
    const { id, companyId } = this.customers.findToManage(me, customerId)
    return this.records.insert(
      { ...form, customerId: id },
      { companyId, ownerId: me.userId, createdAt: this.services.now() },
    ).id
  }

  /** Refuses contacts of other customers. */
  check(customerId: string, contactId: string) {
    if (this.records.get(contactId)?.customerId !== customerId) throw new Refused('请选择该客户的联系人')
  }

  nameOf = (id: string) => this.records.get(id)?.personnelName ?? ''
}

export const contactsOf = defineDomain((services: Services) => new Contacts(services, customersOf(services)))
