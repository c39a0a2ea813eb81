import type { ChatExtension } from '../extensions'

/** Approvals, comments and reports. */
export const chat: ChatExtension = {
  cards: {
    approval: { label: '[工作流处理]', isReduced: true },
    updTime: { label: '[工作流自动提醒]', isReduced: true },
    comment: { label: '[评论消息]', isReduced: true },
    commentReply: { label: '[评论回复]', isReduced: true },
    workReport: { label: '[成果汇报]', isReduced: true },
    result_report_remind: {},
  },
}
