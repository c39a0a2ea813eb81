/** One approver's part in the audit of a record. */
export interface CrmAuditNode {
  approvalPersonId: string
  approvalStatus?: number
}

export interface CrmAudit {
  approvalNodes?: unknown
  /** The reason. A rejection needs one. */
  remark?: string
  /** 3 passes, 4 rejects. */
  status: 3 | 4
}

/** How many records wait: mine (1), to review (2), copied to me (3) and others. */
export interface CrmBadge {
  tipType: string
  tipCount: number
}

export interface CrmCustomer {
  customerId: string
  customerName: string
  status: number
  auditVoList?: CrmAuditNode[]
}

export interface CustomerSource {
  id: number
  name: string
}

export interface CustomerType {
  id: string
  name: string
  children?: CustomerType[]
}

export interface Region {
  id: number
  name: string
  children?: Region[]
}

export interface ContactPerson {
  id: string
  customerId: string
}

export interface FollowUpRecord {
  id: string
  customerId: string
}

export interface CrmVisitPeer {
  peerPeopleId: string
  confirmStatus?: number
}

export interface CrmVisit {
  visitingRecordId: string
  /** Joined by ",". */
  peerPeopleIds: string
  visitingRecordPeerPeopleVoList: CrmVisitPeer[]
}

export interface CrmContract {
  contractId: string
  status: number
  /** JSON text of the attached files. */
  appendix: string
  auditVoList?: CrmAuditNode[]
}

export interface CrmQuotation {
  quotationId: string
  status: number
  auditVoList?: CrmAuditNode[]
}

export interface CrmOrder {
  orderInfoId: string
  status: number
  auditVoList?: CrmAuditNode[]
}

export interface PaymentPlan {
  orderCollectionPlanId: string
}

export interface CrmProduct {
  productId: string
}
