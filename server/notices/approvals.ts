import { approvalStep } from '../../src/chat/noticeKinds'
import type { Approval } from '../approvals/approvalRecords'
import type { Report } from '../reports/reports'
import { reportTypeName } from '../reports/requests'
import type { SampleNotices } from '../modules/sample-notices'

export const notices: SampleNotices = ({ receiver, sender }, recordOf) => {
  const approval = recordOf<Approval>('approval', ({ status, steps }) =>
    steps.some(({ approver }) => status < 3 && approver === receiver.userId),
  )
  const workflow = {
    workflowId: approval?.id ?? 'missing',
    workflowTemplateName: approval?.workflowTemplateName ?? '请假申请',
    sponsorName: approval?.sponsorName ?? sender.nickName,
    createTime: '2025-03-07 09:05',
  }
  const reports = ['1', '2'].map(kind =>
    recordOf<Report>('report', ({ ctype, isDraft }) => !isDraft && ctype === kind),
  )
  const result = { ...workflow, actionType: 'sponsorMsg', optName: sender.nickName }
  return {
    approval: [
      workflow,
      { ...workflow, actionType: 'new', extendTitle: approval?.extendTitle },
      { ...workflow, actionType: 'pass', status: 1 },
      { ...workflow, actionType: 'pass', status: 2 },
      { ...workflow, actionType: 'rebut', status: 1, rebutReason: '日期有误' },
      { ...workflow, actionType: 'rebut', status: 2, rebutReason: '请先交接工作' },
      { ...result, isPass: true },
      { ...result, isPass: false, rebutReason: '当天有演示' },
    ],
    updTime: [{ workflowId: workflow.workflowId, info: `${approvalStep(workflow)}已超时，待你处理` }],
    comment: [
      {
        optName: sender.nickName,
        workflowTemplateName: '请假申请',
        createTime: '2025-03-07 09:05',
        des: '来自工作流评论',
      },
    ],
    commentReply: [{ replyText: '好的，已经补上附件', remark: '工作流' }],
    workReport: reports.map(report => ({
      id: report?.id ?? 'missing',
      title: report?.title ?? `${receiver.nickName}，请看本周周报`,
      typeName: reportTypeName(report?.type ?? '') || '周报',
      reporterName: sender.nickName,
    })),
    result_report_remind: [
      ...[1, 2, 3, 4].map(type => ({ msgType: 1, type, createTime: '2025-03-07 18:00:00' })),
      { msgType: 2, type: 2, createTime: '2025-03-07 18:00:00' },
    ],
  }
}
