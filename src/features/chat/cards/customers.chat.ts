import type { ChatExtension } from '../extensions'

/** Customers, and the trade with them. */
export const chat: ChatExtension = {
  cards: {
    orderAudit: {},
    quatationAudit: {},
    customerAudit: {},
    contractAudit: { label: '[合同审核]', isReduced: true },
    customVisit: {},
    customerConfirm: { label: '[客户信息确认]', isReduced: true },
    customSample: { label: '[样品订制]', isReduced: true },
    customSampleInfo: { label: '[样品信息]', isReduced: true },
    customSampleConfirm: { label: '[样品订制信息]', isReduced: true },
    productInfo: { label: '[产品信息]', isReduced: true },
    bill: { label: '[账单审核]', isReduced: true, isFixed: true },
  },
}
