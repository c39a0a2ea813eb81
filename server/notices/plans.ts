import type { SampleNotices } from '../modules/sample-notices'
import type { Stored } from '../storage/records'
import type { Target } from '../targets/tree'

export const notices: SampleNotices = ({ receiver, sender }, recordOf) => {
  const waiting = recordOf<{ targetPlanId: string; checkUserId: string; status: number }>(
    'target-progress',
    ({ checkUserId, status }) => checkUserId === receiver.userId && status === 1,
  )
  const target = recordOf<Stored<Target>>('target', ({ id, headUserId }) =>
    waiting ? id === waiting.targetPlanId : headUserId === receiver.userId,
  )
  const plan = {
    targetPlanId: target?.id ?? 'missing',
    title: target?.title ?? '2.2 版本上线',
  }
  const report = {
    title: '客户端组',
    dept: '研发中心',
    day: '2025-03-07',
    dailySales: 12,
    targetAmount: 300,
    planFinishRatio: '32%',
    timeFinishRatio: '23%',
    schedulePerUnit: '9%',
    remainderAvgAmount: 8.5,
    remainderDaysRatio: '77%',
    remainderDays: 24,
    monthSum: 96,
    remainderAmount: 204,
    remainderRatio: '68%',
    monthDays: 31,
    notUpToStandard: 2,
    timeFailureRate: '6%',
  }
  const sheet = {
    createName: sender.nickName,
    examinerName: receiver.nickName,
    assessmentCycle: '2025年3月',
    rejectContent: '请补充第二项',
  }
  const talk = { pbmCycle: '2025年3月', remarks: '带上绩效单' }
  return {
    newTargetPlan: [1, 2, 3].map(type => ({ ...plan, type })),
    targetPlanReport: [
      ...[1, 2, 3, 4, 5, 6].map(amountUnit => ({ ...report, amountUnit })),
      { ...report, amountUnit: 6, schedulePerUnit: '-3.5%' },
    ],
    target_plan_sys_remind: [{ msgType: 1, title: '三月', createTime: '2025-03-07 18:00:00' }],
    pbmApprove: [
      ...[1, 2].flatMap(operationType => [1, 2, 3, 4].map(status => ({ ...sheet, operationType, status }))),
      { ...sheet, operationType: 3 },
      { ...sheet, operationType: 4 },
    ],
    pbmReview: [1, 2].map(status => ({ ...talk, replayTime: '2025-04-02 10:00', status })),
    pbmReviewConfirm: [
      { ...talk, replayTime: '2025-04-02 10:00', status: 2 },
      { ...talk, replayTime: '2025-04-03 10:00', oldReplayTime: '2025-04-02 10:00', status: 2 },
      { ...talk, replayTime: '2025-04-02 10:00', status: 1 },
    ],
    pbmParticipantNotice: [1, 2].map(type => ({
      createBy: sender.nickName,
      userName: receiver.nickName,
      type,
      time: '2025-04-02 10:00',
    })),
    interview: [1, 2].map(status => ({ ...talk, interviewTime: '2025-04-02 10:00', status })),
    interviewConfirm: [
      { ...talk, interviewTime: '2025-04-02 10:00' },
      { ...talk, interviewTime: '2025-04-03 10:00', oldInterviewTime: '2025-04-02 10:00' },
    ],
    offer: [{ senderName: sender.nickName, sampleName: '会议平板样机', offer: 1200 }],
  }
}
