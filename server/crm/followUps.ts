import { z } from 'zod'
import type { CrmFollowUp } from '../../src/api/records/crm'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/formatting/dates'
import { listQuery, Refused } from '../http/responses'
import { day, requiredText, id, idOrNone, oneOf, text } from '../http/fields'
import { Records, type Stored } from '../storage/records'
import { defineDomain, type Services } from '../services'
import { contactsOf, type Contacts } from './contacts'
import { customersOf, type Customers } from './customers'
import { registerCustomerRecords } from './customerRecords'

export const followUpForm = z.object({
  customerFollowRecordId: idOrNone,
  customerId: id,
  customerContactPerson: id,
  followType: oneOf(1, 2, 3, 4),
  followPersonId: id,
  flowTime: day,
  followContent: requiredText(5000),
})
type FollowUpForm = z.output<typeof followUpForm>
type FollowUp = Omit<FollowUpForm, 'customerFollowRecordId'>

export const followUpSearch = listQuery({ customerId: id, followContent: text(100) })
type FollowUpSearch = z.output<typeof followUpSearch>

/** Notes of talks with customers. All colleagues may read them. `canManageCustomer` says who may change them. */
class FollowUps {
  readonly records

  constructor(
    private readonly services: Services,
    private readonly customers: Customers,
    private readonly contacts: Contacts,
  ) {
    this.records = new Records<FollowUp>(services.db, 'customer-follow-up', {
      fields: ['customerId', 'flowTime'],
      searchTexts: ({ customerId, flowTime, followContent }) => [
        `跟进${customers.nameOf(customerId)}`,
        flowTime,
        followContent,
      ],
    })
    registerCustomerRecords(services, '客户跟进', this.records, {
      dayField: 'flowTime',
      show: ({ followPersonId }) => ({ facts: { 跟进人: [followPersonId] } }),
    })
  }

  list(me: SessionUser, { customerId, followContent, ...page }: FollowUpSearch) {
    const customer = this.customers.find(me, customerId)
    const { list, total } = this.records.page(page, {
      where: { customerId, followContent: { contains: followContent } },
    })
    const people = this.services.people.usersById(list.map(({ followPersonId }) => followPersonId))
    const show = ({ id, createdAt, ...record }: Stored<FollowUp>): CrmFollowUp => ({
      ...record,
      customerFollowRecordId: id,
      customerName: customer.customerName,
      followPerson: people.get(record.followPersonId)?.nickName ?? '',
      avatar: people.get(record.followPersonId)?.avatar ?? '',
      createTime: formatDate(createdAt),
    })
    return { list: list.map(show), total }
  }

  private findToChange(me: SessionUser, id: string) {
    const record = this.records.get(id)
    if (!record) throw new Refused('该跟进记录已删除')
    this.customers.findToManage(me, record.customerId)
    return record
  }

  save(me: SessionUser, { customerFollowRecordId, customerId, ...form }: FollowUpForm) {
    const previous = customerFollowRecordId ? this.findToChange(me, customerFollowRecordId) : undefined
    const customer = this.customers.findToManage(me, previous?.customerId ?? customerId)
    this.contacts.check(customer.id, form.customerContactPerson)
    this.customers.checkColleague(me, form.followPersonId, previous?.followPersonId)
    if (previous) return this.records.change(previous.id, form)!.id
    return this.records.insert(
      { ...form, customerId: customer.id },
      { companyId: customer.companyId, ownerId: me.userId, createdAt: this.services.now() },
    ).id
  }

  remove(me: SessionUser, id: string) {
    this.records.remove(this.findToChange(me, id).id)
  }
}

export const followUpsOf = defineDomain(
  (services: Services) => new FollowUps(services, customersOf(services), contactsOf(services)),
)
