/** Lists of files and pictures are JSON text in all CRM records. */

/** Audit (approval by colleagues): 0 not needed, 1 waiting, 2 underway, 3 passed, 4 rejected, 5 void. */
export type CrmAuditStatus = 0 | 1 | 2 | 3 | 4 | 5

/** The decision of one auditor on a record. */
export interface CrmAuditNode {
  approvalPersonId: string
  /** 1 waiting, 3 passed, 4 rejected. */
  approvalStatus?: number
  /** Version of the record that the auditor sees, sent with the decision. */
  approvalNodes: string | number
  remark?: string
}

export interface CrmAudit {
  approvalNodes: string | number
  /** The reason, required for a rejection. */
  remark: string
  /** 3 passes, 4 rejects. */
  status: 3 | 4
}

/** `tipType` "1": own records, "2": for the user to audit, "3": copied to the user, "4": in the public pool. */
export interface CrmBadge {
  tipType: string
  tipCount: number
}

export interface CrmCustomer {
  customerId: string
  customerName: string
  customerNumber: string
  customerTypeId: string
  customerTypeName: string
  sourceId: number
  source: string
  /** A code of the dictionary "industry". */
  industry: string
  industryName: string
  scale: number
  progress: number
  starLevel: number
  /** `userId` of the responsible person, or empty in the public pool. */
  followUpPerson: string
  followUpPersonId: string
  followUpPersonName: string
  settlementMethod: number | ''
  remark: string
  region: number
  regionName: string
  address: string
  latitude: number | ''
  longitude: number | ''
  businessLicense: string
  website: string
  registeredCapital: string
  paidInFunds: string
  storeLink: string
  procurementIntention?: number
  dayTurnover: number | ''
  turnover?: number
  facsimile: string
  mainProducts: string
  status: CrmAuditStatus
  auditVoList: CrmAuditNode[]
  /** Distance in metres from the position in the search request. */
  distance?: number
  orderNumber: number
  quotationNumber: number
  contractNumber: number
  personnelNumber: number
}

export interface CustomerSource {
  id: number
  source: string
}

export interface CustomerType {
  id: string
  name: string
  childList?: CustomerType[]
}

export interface CrmRegion {
  srId: number
  name: string
  child?: CrmRegion[]
  lat: number
  lng: number
}

export interface CrmContact {
  customerPersonnelId: string
  customerId: string
  personnelName: string
  phoneNumber: string
  email: string
  /** 1 man, 2 woman. */
  sex: 1 | 2
  hometown: string
  weChat: string
  age: number | ''
  position: string
  /** 2: no longer works for the customer. */
  isResign: 1 | 2
  businessCard: string
  photo: string
  workingExperience: string
  hobby: string
  taboo: string
  commonProblem: string
  docking: string
  precautions: string
  directions: string
  /** 1: works for the customer, 2: introduced the customer. */
  personType: 1 | 2
}

export type ListedContact = Pick<
  CrmContact,
  'customerPersonnelId' | 'personnelName' | 'phoneNumber' | 'photo'
>

export interface CrmFollowUp {
  customerFollowRecordId: string
  customerId: string
  customerName: string
  customerContactPerson: string
  /** 1 telephone, 2 feedback, 3 online, 4 visit. */
  followType: 1 | 2 | 3 | 4
  followPersonId: string
  followPerson: string
  avatar: string
  flowTime: string
  followContent: string
  createTime: string
}

/** 1 waiting, 2 passed, 3 rejected, 4 withdrawn. */
type ReviewStatus = 1 | 2 | 3 | 4

/** A colleague who was invited to join a visit. */
export interface CrmVisitPeer {
  visitingRecordPeerPeopleId: string
  visitingRecordId: string
  peerPeopleId: string
  peerPeopleName: string
  userCode: string
  deptName: string
  postName: string
  phonenumber: string
  /** 1 accepted, 2 declined. */
  confirmStatus: 1 | 2 | null
  confirmTime?: string
  confirmResult?: string
  /** Status of the approval in `workflowId`. */
  status?: ReviewStatus
  workflowId?: string
}

export interface CrmVisit {
  visitingRecordId: string
  customerId: string
  customerName: string
  customerContactId: string
  personnelName: string
  startTime: string
  endTime: string
  /** `userId`s, joined by ",". */
  peerPeopleIds: string
  purpose: string
  /** 1 in the same city, 2 in another. */
  addressType: 1 | 2
  address: string
  latitude: number | ''
  longitude: number | ''
  result: string
  /** Approval for the outing or business trip of the visit's creator. */
  workflowId: string
  createId: string
  createBy: string
  createName: string
  /** Status of the approval in `workflowId`. Deleted approvals count as withdrawn. */
  status?: ReviewStatus
  visitingRecordPeerPeopleVoList: CrmVisitPeer[]
}

export interface CrmContract {
  contractId: string
  title: string
  contractCode: string
  salesman: string
  salesmanName: string
  customerId: string
  customerName: string
  contactsId: string
  contactsName: string
  /** "1" on paper, "2" signed electronically. */
  contractType: string
  appendix: string
  /** Id of one of the customer's contacts, or a typed name. In lists always the name. */
  signedOtherParty: string
  /** The other party's signatory, if chosen from the contacts. */
  signatoryName: string
  /** The other party's signatory, if typed in. */
  signedOtherPartyName: string
  /** A `userId`. In lists the name. */
  ourSignatory: string
  ourSignatoryName: string
  contactInfoSignatory: string
  dateSigned: string
  paymentMethod: string
  paymentDate: string
  amount: number
  status: CrmAuditStatus
  auditVoList: CrmAuditNode[]
  /** Sent back with the form, which is refused if outdated. */
  version: number
  canChange: boolean
}

/** A variant of a product, as listed in the catalogue. */
export interface CrmPackage {
  packageId: string
  packageName: string
  productId: string
  productName: string
  price: number
  /** The list price, without a discount. */
  packagePrice: number
  sku: string
  picture: string
  packageRelationshipList: { productAttrName: string; productAttrValues: string[] }[]
}

/** A product in an order or a quotation. */
export interface CrmOrderLine extends CrmPackage {
  unitPrice: number
  number: number
  discription: string
  productDescription?: string
  lumpSum?: number
  /** `unitPrice` as a share of `packagePrice`: "75.00%". */
  discount?: string
  originalPrice: number
}

export interface CrmQuotation {
  quotationId: string
  quotationName: string
  customerId: string
  customerName: string
  bidder: string
  bidderName: string
  timeQuotes: string
  details: CrmOrderLine[]
  productNum: number
  quotationSum: number
  lumpSum: number
  discount: string
  remark: string
  status: CrmAuditStatus
  auditVoList: CrmAuditNode[]
  /** Sent back with the form, which is refused if outdated. */
  version: number
  createBy: string
  canChange: boolean
}

export interface CrmOrder {
  orderInfoId: string
  orderName: string
  platformCode: number
  orderCode: string
  customerId: string
  customerName: string
  customerUserId: string
  customerPersonnelName: string
  /** Only in requests. Responses have `orderDetailVoList`. */
  orderDetailList?: CrmOrderLine[]
  orderDetailVoList: CrmOrderLine[]
  clinchNumber: number
  pricingAmount: number
  orderAmount: number
  signingTime: string
  startTime: string
  endTime: string
  /** 1 cash, 2 bank, 3 WeChat, 4 Alipay, 5 cheque, 6 other. */
  paymentMethod: number
  /** 1 unpaid, 2 has payments, 3 done, 4 cancelled. */
  orderStatus: 1 | 2 | 3 | 4
  /** 1: draft. */
  isStorageStatus: 0 | 1
  contractId: string
  contractName: string
  annex: string
  remark: string
  approvalStatus: CrmAuditStatus
  auditVoList: CrmAuditNode[]
  /** Sent back with the form, which is refused if outdated. */
  version: number
  /** Empty until the order has a payment plan. */
  orderCollectionPlanId: string
  collectionAmount: number
  createBy: string
  createTime: string
  /** True for the order's creator (or their successor) and the person responsible for the customer. */
  canChange: boolean
}

/** Payment plan of an order, with the payments received. */
export interface CrmPaymentPlan {
  orderCollectionPlanId: string
  planName: string
  orderAmount: number
  collectionAmount: number
  collectionPlanDetailList: {
    orderCollectionPlanDetailId?: string
    collectionAmount: number
    collectionMethod: number
    createBy: string
    createTime: string
  }[]
}

export interface CrmProduct {
  productId: string
  productName: string
  productCode: string
  productTypeId: string
  productTypeName: string
  price: number
  unit: string
  sku: string
  picture: string
  productVideo: string
  inspectionFile: string
  inspectionVideo: string
  inspectionStandards: string
  videoIntroduction: string
  remark: string
  parameterList: { productParamRelationshipId: string; name: string; value: string }[]
  /** `value` is JSON text. */
  attributeList: { productAttrId: string; productAttrName: string; value: string }[]
}

export interface CrmIntentionProduct {
  productIntentionLevelId: string
  customerId: string
  productId: string
  productTypeId: string
  /** 1 some interest, 2 strong interest, 3 has bought it. */
  intentionLevel: 1 | 2 | 3
  intentionRemark: string
  productName: string
  remark: string
  price: number
  picture: string
}

/** New records per period. "Yoy" is the growth since last year, "Ratio" since the previous period, in percent. */
export interface PeriodCounts {
  dayCountVo: { dayCount: number; dayYoy: number; dayRatio?: number; daySum?: number }
  monthCountVo: { monthCount: number; monthYoy: number; monthRatio?: number; monthSum?: number }
  quarterCountVo: { quarterCount: number; quarterYoy: number; quarterRatio?: number; quarterSum?: number }
  yearCountVo: { yearCount: number; yearYoy: number; yearSum?: number }
}

export interface CustomerStatistics extends PeriodCounts {
  /** `percentage` is a text with "%". */
  customerTypeVoList: { name: string; count: number; percentage: string; childCount: number }[]
  customerSourceVoList: { customerSource: string; sourceCount: number; percentage: string }[]
}

export interface OrderStatistics extends PeriodCounts {
  rowthThrendCountVoList: { month: string; orderAmountSum: number; collectionAmountSum: number }[]
}

export interface StatusStatistics {
  /** Audits: 1 waiting or underway, 3 passed or not required, 4 rejected. */
  statusCountVoList: { status: number; num: number; rate: string }[]
}
