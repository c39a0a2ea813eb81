import type { Id, Page } from './records/common'
import type {
  CrmAudit,
  CrmBadge,
  CrmContact,
  CrmContract,
  CrmCustomer,
  CrmFollowUp,
  CrmIntentionProduct,
  CrmOrder,
  CrmPackage,
  CrmPaymentPlan,
  CrmProduct,
  CrmQuotation,
  CrmRegion,
  CrmVisit,
  CustomerSource,
  CustomerStatistics,
  CustomerType,
  ListedContact,
  OrderStatistics,
  StatusStatistics,
} from './records/crm'
import type { FoundUser } from './records/people'
import { getJobPersonnelList } from './people'
import { del, get, path, post, put, request } from './request'

/** Most endpoints that save a record create it if it has no id. */

export const getCustomerList = (form: object) => post<Page<CrmCustomer>>('/customer/v1/customerPage', form)
export const getAllCustomerList = () =>
  get<Pick<CrmCustomer, 'customerId' | 'customerName'>[]>('/customer/v1/customerlist')
export const getCustomerInfo = (customerId: Id) =>
  get<CrmCustomer>(path('/customer/v1/getInfoById', customerId))
export const addCustomer = (customer: object) => put<string>('/customer/v1/customerAddOrUpd', customer)
export const customerStatusChange = (audit: CrmAudit & { customerId: Id }) =>
  put('/customer/v1/statusChange', audit)
/** Makes another person responsible for a customer. */
export const customerChange = (change: object) => put('/customer/v1/customerChange', change)
export const customerBadge = () => get<CrmBadge[]>('/customer/v1/countTip')
/** Moves a customer to the public pool, where colleagues can take it. */
export const publicPoolTrans = (customerId: Id) =>
  request({ url: path('/customer/v1/publicPoolTrans', customerId), writes: true })
/** Makes the user responsible for a customer from the public pool. */
export const collecting = (customerId: Id) =>
  request({ url: path('/customer/v1/publicPoolCollection', customerId), writes: true })
export const getSource = () => get<CustomerSource[]>('/tCustomerSource/getTCustomerSource')
export const getTypeList = (query: { type: 1 }) =>
  get<CustomerType[]>('/tCustomerType/getTCustomerType', query)
export const getAllRegion = () => get<CrmRegion[]>('/system/dict/data/getAllRegion')

// Contact persons and follow-ups

export const getUserList = (query: object) =>
  get<ListedContact[]>('/customerPersonnel/customerPersonnels', query)
export const userDetails = (contactId: Id) =>
  get<{ data: CrmContact }>(path('/customerPersonnel/personDetail', contactId))
export const addUser = (contact: object) => put('/customerPersonnel/customerPersonnelAddOrUdp', contact)
export const getRecordList = (query: object) => get<Page<CrmFollowUp>>('/customerFollowRecord/page', query)
export const addRecord = (record: object) => put('/customerFollowRecord/addOrUdp', record)
export const delRecord = (recordId: Id) => del(path('/customerFollowRecord/delete', recordId))

// Visits

export const visitList = (form: object) => post<Page<CrmVisit>>('/visitingRecord/pageList', form)
export const getVisitInfo = (visitId: Id) =>
  get<CrmVisit>(path('/visitingRecord/visitingRecordDetail', visitId))
/** Returns the visit's id. */
export const addVisit = (visit: object) => put<string>('/visitingRecord/addOrUpd', visit)
/** Accepts or declines the invitation to join a visit. */
export const visitConfirm = (answer: object) => post('/visitingRecord/peersConfirm', answer)

// Contracts

export const contractList = (form: object) => post<Page<CrmContract>>('/contract/contractPage', form)
export const contractAllList = (customerId: Id) =>
  get<CrmContract[]>(path('/contract/contractList', customerId))
export const getContractInfo = (contractId: Id) =>
  get<CrmContract>(path('/contract/getContractById', contractId))
export const addContract = (contract: object) => put<string>('/contract/addOrUpdate', contract)
export const contractStatusChange = (audit: CrmAudit & { contractId: Id }) =>
  put('/contract/contractStatusChange', audit)
export const contractDel = (contractId: Id) =>
  request({ url: path('/contract/delContractById', contractId), writes: true })
export const contractBadge = () => get<CrmBadge[]>('/contract/contractTip')

// Quotations

export const quotationList = (form: object) =>
  post<{ data: Page<CrmQuotation> }>('/quotation/quotationPage', form)
export const getQuotationById = (quotationId: Id) =>
  get<CrmQuotation>(path('/quotation/getQuotationById', quotationId))
export const quotationAdd = (quotation: object) => put<string>('/quotation/quotationAddOrUpdBo', quotation)
export const quotationAudit = (audit: CrmAudit & { quotationId: Id }) =>
  put('/quotation/quotationStatusChange', audit)
export const quotationDel = (quotationId: Id) => del(path('/quotation/delQuotaionById', quotationId))
export const quotationBadge = () => get<CrmBadge[]>('/quotation/quotationTip')

// Orders and their payments

export const orderList = (form: object) => post<Page<CrmOrder>>('/order/orderPagelist', form)
export const getOrderById = (orderId: Id) => get<CrmOrder>(path('/order/orderInfoById', orderId))
export const orderAdd = (order: object) => put<string>('/order/orderInfoAddOrUpd', order)
export const orderAudit = (audit: CrmAudit & { orderInfoId: Id }) => put('/order/orderStatusChange', audit)
export const orderDel = (orderId: Id) => del(path('/order/delete', orderId))
export const orderCancel = (orderId: Id) => post(path('/order/cancel', orderId))
export const orderSuccer = (orderId: Id) => post(path('/order/done', orderId))
export const orderBadge = () => get<CrmBadge[]>('/order/orderTip')
export const getOrderPlatform = () => get<{ id: number; name: string }[]>('/orderPlatform/getOrderPlatform')
export const collectionPlanAddOrUpd = (plan: object) => put('/order/collectionPlanAddOrUpd', plan)
export const getPaymentPlanList = (orderId: Id) =>
  get<{ data: CrmPaymentPlan }>(path('/order/collectionPlanFlowSelect', orderId))
export const paymentPlanUpdate = (payment: object) => put('/order/collectionPlanFlowSubmit', payment)

// Products, and customers' interest in them

export const getProductList = (form: object) => post<{ data: Page<CrmPackage> }>('/product/pageProduct', form)
export const productById = (productId: Id) => get<CrmProduct>(path('/product/productById', productId))
export const getIntentionProductList = (form: object) =>
  post<Page<CrmIntentionProduct>>('/product/productIntention', form)
export const intentionProductById = (query: { productId: Id; customerId: Id }) =>
  get<CrmIntentionProduct>('/product/productIntentionDetail', query)
export const intentionProductAdd = (interest: object) => put('/product/intentionAddOrUpd', interest)

// Statistics

export const customerCount = (query: object) => get<CustomerStatistics>('/report/getCustomerCount', query)
export const getOrderCount = (query: object) => get<OrderStatistics>('/report/getOrderCount', query)
export const getContractCount = (query: object) => get<StatusStatistics>('/report/getContractCount', query)
export const getQuotation = (query: object) => get<StatusStatistics>('/report/getQuotation', query)

// Account

export const getMyLevelUser = getJobPersonnelList
/** Visitors whose contact in the company is the signed-in user. */
export const getShareList = (query?: object) => get<FoundUser[]>('/myShareUser', query)
export const getTarnCode = () =>
  get<unknown, { configValue: string }>(
    '/sys/params/v1/list?pageNum=1&pageSize=10&configName=QDXV&configKey=',
  )
/** Closes the signed-in user's account. */
export const logoutDelete = () => del('/sys/monitor/v1/online/logoutAndDel')
