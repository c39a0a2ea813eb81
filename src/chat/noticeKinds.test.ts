import { expect, it } from 'vitest'
import { noticeNews } from './noticeKinds'

const approval = { sponsorName: '林小满', workflowTemplateName: '外出申请', extendTitle: '拜访启明医疗' }
it.each([
  [
    'approval',
    { ...approval, actionType: 'pass', status: 1 },
    '拜访启明医疗：林小满发起的【外出申请】待你处理',
  ],
  ['approval', { ...approval, actionType: 'pass', status: 2 }, '拜访启明医疗：你发起的【外出申请】已通过'],
  [
    'approval',
    { ...approval, actionType: 'rebut', status: 2, extendTitle: '' },
    '林小满发起的【外出申请】已驳回，请重新发起',
  ],
  ['contractAudit', { title: '年度', status: 3 }, '【年度】合同已驳回，待你查看！'],
  ['contractAudit', { remark: encodeURIComponent('年度') }, 'CRM合同待你审核：年度'],
  ['orderAudit', { remark: '', createBy: encodeURIComponent('林小满') }, 'CRM订单待你审核：林小满'],
  [
    'meeting_remind',
    { meetingName: '客户评审', stime: '2025-03-05 09:30:00' },
    '会议提醒：客户评审，03-05 09:30 开始',
  ],
  ['workOrder_remind', { reminderType: 4, detailVo: { title: '巡检' } }, '工单已逾期：巡检'],
  ['attendanceReminder', { adReminderType: 7 }, '打卡提醒'],
  ['attendanceReminder', { adReminderType: 6 }, undefined],
  ['toString', {}, undefined],
])('creates the push text of %s with %j: "%s"', (description, record, text) => {
  expect(noticeNews(description, JSON.stringify(record))).toBe(text)
})
