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

/** An amount in yuan as the user typed it, or empty. */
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

const optionalNumber = z.coerce.number().optional()
export const customerSearch = listQuery({
  queryType: z.coerce.number(),
  customerName: z.string().max(100).optional(),
  customerTypeId: id.optional(),
  scale: optionalNumber,
  sourceId: optionalNumber,
  industry: id.optional(),
  progress: optionalNumber,
  latitude: optionalNumber,
  longitude: optionalNumber,
})
type CustomerSearch = z.output<typeof customerSearch>

export const customerDecision = decision.extend({ customerId: id })
export const handoverForm = z.object({ customerId: id, followUpPersonId: id })

export interface Customer extends Audited, Omit<CustomerForm, 'customerId' | 'followUpPerson'> {
  /** The `userId` of the responsible colleague. Empty if the customer can be claimed. */
  follower: string
}

/** Totals on a customer's card. */
type CountField = 'orderNumber' | 'quotationNumber' | 'contractNumber' | 'personnelNumber'
type Countable = Pick<Records<{ customerId: string }>, 'countBy'>

const withSubtypes = (id: string, types = customerTypes): string[] =>
  types.flatMap(type => {
    const childIds = (type.childList ?? []).map(child => child.id)
    return type.id === id ? [id, ...childIds] : childIds.includes(id) ? [id] : []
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

/** Rounded. Undefined if the customer's location isn't known. */
const distanceInMetres = (userLocation: Coordinates, { latitude, longitude }: Customer) =>
  latitude && longitude ? Math.round(distanceBetween(userLocation, { latitude, longitude })) : undefined

/** The company's customers. All colleagues may read them. */
export class Customers {
  readonly records
  readonly audits
  private readonly countedRecords = new Map<CountField, Countable>()
  private readonly renameHandlers: ((customerId: string) => void)[] = []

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
      responsibleId: follower,
    }))
    access.add('customer', {
      find: id => this.records.get(id),
      read: this.canRead,
      change: (customer, { userId }) => this.canManage(customer, userId),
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

  /** Makes lists show how many of these records each customer has. */
  addCount(name: CountField, records: Countable) {
    this.countedRecords.set(name, records)
  }

  /** Calls `onRenamed` after a customer was renamed, since searches find other records by the customer's name. */
  onRename(onRenamed: (customerId: string) => void) {
    this.renameHandlers.push(onRenamed)
  }

  private canRead = ({ companyId }: Stored<Customer>, { companyId: ownCompanyId, userId }: SessionUser) =>
    companyId === ownCompanyId && this.services.people.isColleague(userId, ownCompanyId)

  /** Search filter for customers, the records that belong to them, and products. */
  readable = ({ companyId, userId }: SessionUser) =>
    this.services.people.isColleague(userId, companyId) ? { companyId } : []

  /**
   * Whether the user may change an order, contract or quotation: as its creator, responsible person or successor, or
   * as the one responsible for the customer.
   */
  canChangeRecord = (
    { userId }: SessionUser,
    { createId, customerId, keeper }: Pick<Audited, 'keeper'> & { createId: string; customerId: string },
    responsibleId: string,
  ) => [createId, responsibleId, keeper, this.records.get(customerId)?.follower].includes(userId)

  private canManage = ({ follower, auditStatus }: Stored<Customer>, userId: string) =>
    canManageCustomer({ followUpPersonId: follower, status: auditStatus }, userId)

  find(me: SessionUser, id: string) {
    const customer = this.records.get(id)
    if (!customer || !this.canRead(customer, me)) throw new Refused('该客户不存在或您无权查看')
    return customer
  }

  /** Returns the customer if the user may change its contacts, follow-ups and intended products, or refuses. */
  findToManage(me: SessionUser, id: string) {
    const customer = this.find(me, id)
    if (!this.canManage(customer, me.userId)) throw new Refused('只有该客户的跟进人可以操作')
    return customer
  }

  nameOf = (id: string) => this.records.get(id)?.customerName ?? ''

  private filterForTab(me: SessionUser, queryType: number): Filter<Customer> {
    const companyId = me.companyId
    if (queryType === 7) return { companyId, where: { follower: '' } }
    if (queryType !== 6) return this.audits.filterForTab(me, queryType)
    const subordinates = this.services.people.subordinatesOf(me.userId).map(({ userId }) => userId)
    return { companyId, where: { follower: subordinates } }
  }

  list(me: SessionUser, { queryType, latitude, longitude, ...search }: CustomerSearch) {
    const userLocation = latitude && longitude ? { latitude, longitude } : undefined
    const { customerName, customerTypeId, scale, sourceId, industry, progress, ...page } = search
    const filter = this.filterForTab(me, queryType)
    const types = customerTypeId && withSubtypes(customerTypeId)
    const where = { ...filter.where, scale, sourceId, industry, progress }
    const { list, total } = this.records.page(page, {
      ...filter,
      where: { ...where, customerName: { contains: customerName }, ...(types && { customerTypeId: types }) },
    })
    const ids = list.map(({ id }) => id)
    const counts = [...this.countedRecords].map(
      ([name, records]) => [name, records.countBy('customerId', { where: { customerId: ids } })] as const,
    )
    return {
      list: list.map(customer => ({
        ...this.show(customer),
        ...Object.fromEntries(counts.map(([name, numbers]) => [name, numbers.get(customer.id) ?? 0])),
        distance: userLocation && distanceInMetres(userLocation, customer),
      })),
      total,
    }
  }

  badges(me: SessionUser) {
    return [
      ...this.audits.badges(me),
      { tipType: '4', tipCount: this.records.count(this.filterForTab(me, 7)) },
    ]
  }

  /**
   * Returns the names of all customers, to choose from. There may be 20,000, so other requests are answered in
   * between.
   */
  async names({ companyId }: SessionUser) {
    const names: Pick<CrmCustomer, 'customerId' | 'customerName'>[] = []
    const size = 1000
    for (let start = 0; start === names.length; start += size) {
      await yieldIfNeeded(5)
      // Oldest first, so that customers added in the meantime don't shift the batches.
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

  /** `resubmittedId`: the customer that an earlier submit of this form has created. */
  save(me: SessionUser, { customerId, followUpPerson, ...form }: CustomerForm, resubmittedId?: string) {
    const follower = followUpPerson || me.userId
    this.checkColleague(me, follower)
    if (!typeName(form.customerTypeId)) throw new Refused('请选择客户类型')
    if (!sourceName(form.sourceId)) throw new Refused('请选择客户来源')
    if (!industryName(form.industry)) throw new Refused('请选择行业类型')
    if (!regionNames.has(form.region)) throw new Refused('请选择所属区域')
    const fields = { ...form, follower }
    if (!customerId) {
      const id = this.audits.save(me, fields, this.audits.findResubmitted(resubmittedId))
      this.notifyFollower(me, id)
      return id
    }
    // Customers with an audit can't be changed: they stay as the auditors have read them.
    const previous = this.findToManage(me, customerId)
    if (previous.auditStatus !== 0) throw new Refused('审核通过的客户不能修改')
    this.records.change(customerId, fields)
    this.notifyFollower(me, customerId)
    if (fields.customerName !== previous.customerName)
      for (const onRenamed of this.renameHandlers) onRenamed(customerId)
    return customerId
  }

  /** Refuses users who aren't colleagues, except `previous`, who may have left since the last save. */
  checkColleague({ companyId }: SessionUser, userId: string, previous?: string) {
    if (userId !== previous && !this.services.people.isColleague(userId, companyId))
      throw new Refused('请选择用户')
  }

  decide(me: SessionUser, id: string, decision: Decision) {
    this.audits.decide(me, this.find(me, id), decision)
  }

  private findFollowed(me: SessionUser, id: string) {
    const customer = this.find(me, id)
    if (customer.follower !== me.userId) throw new Refused('只有该客户的跟进人可以操作')
    return customer
  }

  handOver(me: SessionUser, id: string, follower: string) {
    this.checkColleague(me, follower)
    this.records.change(this.findFollowed(me, id).id, { follower })
    this.notifyFollower(me, id)
  }

  /** Tells the customer's new `follower` that this user has handed over the customer. */
  private notifyFollower({ userId, nickName }: SessionUser, id: string) {
    const { follower, customerName } = this.records.get(id)!
    if (follower !== userId)
      this.services.chat.write(follower, `${nickName}已将客户“${customerName}”转交给您`)
  }

  release(me: SessionUser, id: string) {
    this.records.change(this.findFollowed(me, id).id, { follower: '' })
  }

  /** If two users claim a customer at once, the first one gets it. */
  claim(me: SessionUser, id: string) {
    const { follower } = this.find(me, id)
    if (follower === me.userId) return
    if (follower) throw new Refused('该客户已被领取')
    this.records.change(id, { follower: me.userId })
  }
}

export const customersOf = defineDomain((services: Services) => new Customers(services))
