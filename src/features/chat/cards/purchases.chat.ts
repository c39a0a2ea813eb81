import type { ChatExtension } from '../extensions'

/** Purchase orders on their way. */
export const chat: ChatExtension = {
  cards: {
    orderReview: { label: '[采购订单]', isReduced: true },
  },
}
