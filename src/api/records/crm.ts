/** Lists of files and pictures are JSON text in all records of this family. */

/** 0 needs no audit, 1 waits, 2 underway, 3 passed, 4 rejected, 5 void. */
export type CrmAuditStatus = 0 | 1 | 2 | 3 | 4 | 5

/** One auditor's part in the audit of a record. */
export interface CrmAuditNode {
  approvalPersonId: string
  /** 1 waits for this auditor, 4 rejected. */
  approvalStatus?: number
  /** Names the entry to the server. */
  approvalNodes: string | number
  remark?: string
}

export interface CrmAudit {
  approvalNodes: string | number
  /** The reason. A rejection needs one. */
  remark: string
  /** 3 passes, 4 rejects. */
  status: 3 | 4
}

/** How many records wait: "1" the user's own, "2" to review, others copied to the user or in the public pool. */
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
  /** The source's name. */
  source: string
  /** A code of the dictionary "industry". */
  industry: string
  industryName: string
  scale: number
  progress: number
  starLevel: number
  /** The `userId` of who follows it up; none in the public pool. */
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
  /** Metres from the position that the search gave. */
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
  /** 2: has left the company. */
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
  /** 1 works there, 2 made the contact. */
  personType: 1 | 2
}

/** What lists and fields show of one. */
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

/** 1 waits, 2 passed, 3 rejected, 4 withdrawn. */
type ReviewStatus = 1 | 2 | 3 | 4

/** Someone who comes along on a visit. */
export interface CrmVisitPeer {
  visitingRecordPeerPeopleId: string
  visitingRecordId: string
  peerPeopleId: string
  peerPeopleName: string
  userCode: string
  deptName: string
  postName: string
  phonenumber: string
  /** 1 comes, 2 does not. */
  confirmStatus: 1 | 2 | null
  confirmTime?: string
  confirmResult?: string
  /** Where the peer's own approval stands. */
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
  /** Joined by ",". */
  peerPeopleIds: string
  purpose: string
  /** 1 in the same city, 2 in another. */
  addressType: 1 | 2
  address: string
  latitude: number | ''
  longitude: number | ''
  result: string
  /** The outing or business trip of who plans it. */
  workflowId: string
  createId: string
  createBy: string
  createName: string
  /** Where that approval stands; nothing when it was deleted. */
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
  /** One of the customer's contacts, or a name that somebody typed. Lists have the name. */
  signedOtherParty: string
  /** Of the contact, */
  signatoryName: string
  /** or as it was typed. */
  signedOtherPartyName: string
  /** Lists have the name. */
  ourSignatory: string
  ourSignatoryName: string
  contactInfoSignatory: string
  dateSigned: string
  paymentMethod: string
  paymentDate: string
  amount: number
  status: CrmAuditStatus
  auditVoList: CrmAuditNode[]
  /** Rises with each change. Forms send it back, so that they undo none of somebody else. */
  version: number
  /** Whether it is the reader's to change. */
  canChange: boolean
}

/** A package of a product, as the catalogue lists it. */
export interface CrmPackage {
  packageId: string
  packageName: string
  productId: string
  productName: string
  price: number
  /** Before any discount. */
  packagePrice: number
  sku: string
  picture: string
  packageRelationshipList: { productAttrName: string; productAttrValues: string[] }[]
}

/** A package in an order or a quotation. */
export interface CrmOrderLine extends CrmPackage {
  unitPrice: number
  number: number
  discription: string
  productDescription?: string
  lumpSum?: number
  /** With two decimals and "%". */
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
  /** Rises with each change. Forms send it back, so that they undo none of somebody else. */
  version: number
  createBy: string
  /** Whether it is the reader's to change. */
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
  /** As it is sent, and as it comes back. */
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
  /** 1 to be paid, 2 partly paid, 3 done, 4 cancelled. */
  orderStatus: 1 | 2 | 3 | 4
  /** 1: a draft. */
  isStorageStatus: 0 | 1
  contractId: string
  contractName: string
  annex: string
  remark: string
  approvalStatus: CrmAuditStatus
  auditVoList: CrmAuditNode[]
  /** Rises with each change. Forms send it back, so that they undo none of somebody else. */
  version: number
  /** Empty until a plan says when the money comes. */
  orderCollectionPlanId: string
  collectionAmount: number
  createBy: string
  createTime: string
  /** Who asks may work on it: its creator, and the customer's follower. */
  canChange: boolean
}

/** How an order is paid, with what has come in. */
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

/** A product that a customer may buy. */
export interface CrmIntentionProduct {
  productIntentionLevelId: string
  customerId: string
  productId: string
  productTypeId: string
  /** 1 perhaps, 2 likely, 3 has bought. */
  intentionLevel: 1 | 2 | 3
  intentionRemark: string
  productName: string
  remark: string
  price: number
  picture: string
}

/** New records of a period: their number, how it compares with a year ago and with the period before, their sum. */
export interface PeriodCounts {
  dayCountVo: { dayCount: number; dayYoy: number; dayRatio?: number; daySum?: number }
  monthCountVo: { monthCount: number; monthYoy: number; monthRatio?: number; monthSum?: number }
  quarterCountVo: { quarterCount: number; quarterYoy: number; quarterRatio?: number; quarterSum?: number }
  yearCountVo: { yearCount: number; yearYoy: number; yearSum?: number }
}

export interface CustomerStatistics extends PeriodCounts {
  /** Shares are texts with "%". */
  customerTypeVoList: { name: string; count: number; percentage: string; childCount: number }[]
  customerSourceVoList: { customerSource: string; sourceCount: number; percentage: string }[]
}

export interface OrderStatistics extends PeriodCounts {
  rowthThrendCountVoList: { month: string; orderAmountSum: number; collectionAmountSum: number }[]
}

export interface StatusStatistics {
  /** 1 waits, 2 passed, 3 needed no audit, 4 rejected: other numbers than those of the records. */
  statusCountVoList: { status: number; num: number; rate: string }[]
}
