import type { ChatExtension } from '../extensions'

/** Places, parcels, questions and new companies. */
export const chat: ChatExtension = {
  cards: {
    textLink: {},
    expressShare: { label: '[快递分享]', isReduced: true },
    faq: { label: '[常见问题]', isReduced: true },
    userRegister: {},
  },
}
