import type { ChatExtension } from '../extensions'

/** Plans, targets and performance. */
export const chat: ChatExtension = {
  cards: {
    plan: { label: '[目标计划]', isReduced: true },
    planTips: { label: '[目标计划提示]', isReduced: true },
    newTargetPlan: { isReduced: true },
    targetPlanReport: {},
    target_plan_sys_remind: {},
    pbmApprove: { label: '[绩效单审核]', isReduced: true, isFixed: true },
    pbmReview: { label: '[绩效复盘]', isReduced: true, isFixed: true },
    pbmReviewConfirm: { label: '[绩效复盘]', isReduced: true, isFixed: true },
    pbmParticipantNotice: { label: '[绩效通知]', isReduced: true, isFixed: true },
    interview: { label: '[绩效面谈]', isReduced: true, isFixed: true },
    interviewConfirm: { label: '[绩效面谈]', isReduced: true, isFixed: true },
    offer: { label: '[报价]', isReduced: true },
  },
}
