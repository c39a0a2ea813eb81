import type { ChatExtension } from '../extensions'

/** The knowledge base and the university. */
export const chat: ChatExtension = {
  cards: {
    articleShare: { label: '[知识库分享]', isReduced: true },
    knowledgeBaseReview: { label: '[智库审核提醒]' },
    must: { label: '[智库自动提醒]', isReduced: true },
    repository_sys_remind: {},
  },
}
