import { z } from 'zod'
import type { CrmCustomer, CustomerType } from '../../src/api/records/crm'
import type { SessionUser } from '../../src/api/records/session'
import { yieldIfNeeded } from '../../src/app/timing'
import { distanceBetween, type Coordinates } from '../../src/features/attendance/rules/range'
import { canManageCustomer } from '../../src/features/crm/rules'
import { listQuery, Refused } from '../http/responses'
import { currentAuditorIds, auditPeople } from '../audit'
import { customerSources, customerTypes } from '../dictionaries/customers'
import { dictionaries } from '../dictionaries/dictionaries'
import { regions } from '../dictionaries/regions'
import { files, requiredText, id, idOrNone, text } from '../http/fields'
import { inherit } from '../leavers'
import { Records, type Filter, type Stored } from '../storage/records'
import { defineDomain, type Services } from '../services'
import { Audits, auditStatusSearch, responsiblePeople, type Audited, type Decision } from './audits'
import { decision, coordinateOrNone, upToOrNone, upTo } from './commonFields'

/** Yuan as they were typed, or nothing. */
const capital = z.preprocess(value => (typeof value === 'number' ? String(value) : value), text(20))

export const customerForm = z.object({
  customerId: idOrNone,
  customerName: requiredText(100),
  customerNumber: requiredText(50),
  customerTypeId: id,
  sourceId: z.coerce.number(),
  industry: id,
  scale: upTo(5),
  progress: upTo(8),
  starLevel: upTo(5),
  followUpPerson: idOrNone,
  settlementMethod: upToOrNone(8),
  remark: text(5000),
  region: z.coerce.number(),
  address: text(300),
  latitude: coordinateOrNone,
  longitude: coordinateOrNone,
  businessLicense: files,
  website: text(500),
  registeredCapital: capital,
  paidInFunds: capital,
  storeLink: text(500),
  procurementIntention: upToOrNone(10),
  dayTurnover: upToOrNone(10),
  facsimile: text(50),
  mainProducts: text(5000),
})
type CustomerForm = z.output<typeof customerForm>

const number = z.coerce.number().optional()
export const customerSearch = listQuery({
  queryType: z.coerce.number(),
  customerName: z.string().max(100).optional(),
  customerTypeId: id.optional(),
  scale: number,
  sourceId: number,
  industry: id.optional(),
  progress: number,
  latitude: number,
  longitude: number,
})
type CustomerSearch = z.output<typeof customerSearch>

export const customerDecision = decision.extend({ customerId: id })
export const handoverForm = z.object({ customerId: id, followUpPersonId: id })

export interface Customer extends Audited, Omit<CustomerForm, 'customerId' | 'followUpPerson'> {
  /** The `userId` of who follows it; empty in the public pool. */
  follower: string
}

/** What a customer's card counts. */
type Count = 'orderNumber' | 'quotationNumber' | 'contractNumber' | 'personnelNumber'
type Countable = Pick<Records<{ customerId: string }>, 'countBy'>

/** A type with all below it. */
const typesFrom = (id: string, types = customerTypes): string[] =>
  types.flatMap(type => {
    const below = (type.childList ?? []).map(child => child.id)
    return type.id === id ? [id, ...below] : below.includes(id) ? [id] : []
  })
const allTypes = customerTypes.flatMap(type => [type, ...(type.childList ?? [])])
const typeName = (id: string) => allTypes.find((type: CustomerType) => type.id === id)?.name ?? ''
const sourceName = (id: number) => customerSources.find(source => source.id === id)?.source ?? ''
const industryName = (code: string) =>
  dictionaries.get('industry')!.find(({ dictCode }) => String(dictCode) === code)?.dictLabel ?? ''
const regionNames = new Map(
  regions.flatMap(({ srId, name, child = [] }) => [
    [srId, name],
    ...child.map(city => [city.srId, `${name}/${city.name}`] as const),
  ]),
)

/** In whole metres, if it is known where the customer is. */
const metresTo = (here: Coordinates, { latitude, longitude }: Customer) =>
  latitude && longitude ? Math.round(distanceBetween(here, { latitude, longitude })) : undefined

/** The company's customers. All colleagues read them, their follower works on them. Whoever asks is the first argument. */
export class Customers {
  readonly records
  readonly audits
  private readonly counted = new Map<Count, Countable>()
  private readonly renamed: ((customerId: string) => void)[] = []

  constructor(private readonly services: Services) {
    const { db, access } = services
    this.records = new Records<Customer>(db, 'customer', {
      fields: [
        'customerName',
        'customerTypeId',
        'scale',
        'sourceId',
        'industry',
        'progress',
        'follower',
        'auditStatus',
      ],
      omittedFields: ['businessLicense'],
      people: ({ follower, audit }) => [...responsiblePeople(follower), ...auditPeople(audit)],
      searchTexts: ({ customerName, customerNumber, address, mainProducts, remark }) => [
        customerName,
        customerNumber,
        address,
        mainProducts,
        remark,
      ],
    })
    this.audits = new Audits(services, 'customer', this.records, ({ id, customerName, follower }) => ({
      name: customerName,
      customerId: id,
      responsible: follower,
    }))
    access.add('customer', {
      find: id => this.records.get(id),
      read: this.isOfCompany,
      change: (customer, { userId }) => this.isStaff(customer, userId),
    })
    inherit(services, '客户', this.records, {
      openRecords: follower => ({ ownerId: undefined, where: { follower } }),
      responsibleId: ({ follower }) => follower,
      passOn: (customer, follower) => this.records.change(customer, { follower }),
    })
    services.search.add('客户', {
      records: this.records,
      readable: this.readable,
      state: auditStatusSearch,
      show: ({ follower, audit }) => ({ facts: { 跟进人: [follower], 待处理人: currentAuditorIds(audit) } }),
    })
  }

  /** Lists of customers say how many of these records each of them has. */
  addCount(name: Count, records: Countable) {
    this.counted.set(name, records)
  }

  /** For what searches find by its customer's name. */
  onRename(follow: (customerId: string) => void) {
    this.renamed.push(follow)
  }

  private isOfCompany = ({ companyId }: Stored<Customer>, { companyId: ownCompanyId, userId }: SessionUser) =>
    companyId === ownCompanyId && this.services.people.isColleague(userId, ownCompanyId)

  /** What searches find of the customers, and of all that belongs to them. */
  readable = ({ companyId, userId }: SessionUser) =>
    this.services.people.isColleague(userId, companyId) ? { companyId } : []

  /** Orders, contracts and quotations are changed by their creator or keeper, whose they are, and who follows the customer. */
  canChangeRecord = (
    { userId }: SessionUser,
    { createId, customerId, keeper }: Pick<Audited, 'keeper'> & { createId: string; customerId: string },
    responsible: string,
  ) => [createId, responsible, keeper, this.records.get(customerId)?.follower].includes(userId)

  private isStaff = ({ follower, auditStatus }: Stored<Customer>, userId: string) =>
    canManageCustomer({ followUpPersonId: follower, status: auditStatus }, userId)

  /** A customer of the caller's company. */
  find(me: SessionUser, id: string) {
    const customer = this.records.get(id)
    if (!customer || !this.isOfCompany(customer, me)) throw new Refused('该客户不存在或您无权查看')
    return customer
  }

  /** The customer, if the caller may work on it: its contacts, follow-ups and interests are the follower's. */
  findToManage(me: SessionUser, id: string) {
    const customer = this.find(me, id)
    if (!this.isStaff(customer, me.userId)) throw new Refused('只有该客户的跟进人可以操作')
    return customer
  }

  /** The customer's name, for records that belong to it. */
  nameOf = (id: string) => this.records.get(id)?.customerName ?? ''

  private filterOf(me: SessionUser, queryType: number): Filter<Customer> {
    const companyId = me.companyId
    if (queryType === 7) return { companyId, where: { follower: '' } }
    if (queryType !== 6) return this.audits.filterForTab(me, queryType)
    const subordinates = this.services.people.subordinatesOf(me.userId).map(({ userId }) => userId)
    return { companyId, where: { follower: subordinates } }
  }

  list(me: SessionUser, { queryType, latitude, longitude, ...search }: CustomerSearch) {
    const here = latitude && longitude ? { latitude, longitude } : undefined
    const { customerName, customerTypeId, scale, sourceId, industry, progress, ...page } = search
    const filter = this.filterOf(me, queryType)
    const types = customerTypeId && typesFrom(customerTypeId)
    const where = { ...filter.where, scale, sourceId, industry, progress }
    const { list, total } = this.records.page(page, {
      ...filter,
      where: { ...where, customerName: { contains: customerName }, ...(types && { customerTypeId: types }) },
    })
    const ids = list.map(({ id }) => id)
    const counts = [...this.counted].map(
      ([name, records]) => [name, records.countBy('customerId', { where: { customerId: ids } })] as const,
    )
    return {
      list: list.map(customer => ({
        ...this.show(customer),
        ...Object.fromEntries(counts.map(([name, numbers]) => [name, numbers.get(customer.id) ?? 0])),
        distance: here && metresTo(here, customer),
      })),
      total,
    }
  }

  badges(me: SessionUser) {
    return [...this.audits.badges(me), { tipType: '4', tipCount: this.records.count(this.filterOf(me, 7)) }]
  }

  /** All of them by name, for choosing one. Of 20,000 some are read at a time: other requests get their turn. */
  async names({ companyId }: SessionUser) {
    const names: Pick<CrmCustomer, 'customerId' | 'customerName'>[] = []
    const size = 1000
    for (let start = 0; start === names.length; start += size) {
      await yieldIfNeeded(5)
      // The oldest first: what is added meanwhile moves none of them.
      const filter = { companyId, isOldestFirst: true }
      for (const { id, customerName } of this.records.pluck(['customerName'], filter, { start, size }))
        names.push({ customerId: id, customerName })
    }
    return names.reverse()
  }

  get = (me: SessionUser, id: string) => this.show(this.find(me, id))

  private show({ id, follower, auditStatus, audit, ...form }: Stored<Customer>): Partial<CrmCustomer> {
    return {
      ...form,
      procurementIntention: form.procurementIntention || undefined,
      customerId: id,
      customerTypeName: typeName(form.customerTypeId),
      source: sourceName(form.sourceId),
      industryName: industryName(form.industry),
      regionName: regionNames.get(form.region) ?? '',
      followUpPerson: follower,
      followUpPersonId: follower,
      followUpPersonName: follower ? this.services.people.nameOf(follower) : '',
      status: auditStatus,
      auditVoList: this.audits.show({ audit, auditStatus }),
    }
  }

  /** `added`: the form comes again with another text, and this is what it has added. */
  save(me: SessionUser, { customerId, followUpPerson, ...form }: CustomerForm, added?: string) {
    const follower = followUpPerson || me.userId
    this.checkColleague(me, follower)
    if (!typeName(form.customerTypeId)) throw new Refused('请选择客户类型')
    if (!sourceName(form.sourceId)) throw new Refused('请选择客户来源')
    if (!industryName(form.industry)) throw new Refused('请选择行业类型')
    if (!regionNames.has(form.region)) throw new Refused('请选择所属区域')
    const fields = { ...form, follower }
    if (!customerId) {
      const id = this.audits.save(me, fields, this.audits.findResubmitted(added))
      this.tellFollower(me, id)
      return id
    }
    // What was passed stays as its auditors have read it.
    const former = this.findToManage(me, customerId)
    if (former.auditStatus !== 0) throw new Refused('审核通过的客户不能修改')
    this.records.change(customerId, fields)
    this.tellFollower(me, customerId)
    if (fields.customerName !== former.customerName) for (const follow of this.renamed) follow(customerId)
    return customerId
  }

  /** Who is put into a record works here; who has left since stays in it. */
  checkColleague({ companyId }: SessionUser, userId: string, former?: string) {
    if (userId !== former && !this.services.people.isColleague(userId, companyId))
      throw new Refused('请选择用户')
  }

  decide(me: SessionUser, id: string, decision: Decision) {
    this.audits.decide(me, this.find(me, id), decision)
  }

  private followed(me: SessionUser, id: string) {
    const customer = this.find(me, id)
    if (customer.follower !== me.userId) throw new Refused('只有该客户的跟进人可以操作')
    return customer
  }

  handOver(me: SessionUser, id: string, follower: string) {
    this.checkColleague(me, follower)
    this.records.change(this.followed(me, id).id, { follower })
    this.tellFollower(me, id)
  }

  /** Whoever has entered the customer, or followed it until now, has given it away. */
  private tellFollower({ userId, nickName }: SessionUser, id: string) {
    const { follower, customerName } = this.records.get(id)!
    if (follower !== userId)
      this.services.chat.write(follower, `${nickName}已将客户“${customerName}”转交给您`)
  }

  release(me: SessionUser, id: string) {
    this.records.change(this.followed(me, id).id, { follower: '' })
  }

  /** Of two at once the first one gets it. */
  claim(me: SessionUser, id: string) {
    const { follower } = this.find(me, id)
    if (follower === me.userId) return
    if (follower) throw new Refused('该客户已被领取')
    this.records.change(id, { follower: me.userId })
  }
}

export const customersOf = defineDomain((services: Services) => new Customers(services))
