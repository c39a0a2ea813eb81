// @vitest-environment jsdom
import { createApp, h } from 'vue'
import { expect, it } from 'vitest'
import { useRootStore } from '@/stores/root'
import { cards } from '../extensions'

/** What a card says, line by line. */
function textOf(kind: string, info: object, message?: object) {
  const place = document.createElement('div')
  createApp(() => h(cards[kind].card!, { info, message })).mount(place)
  return [...place.querySelectorAll('section > *')].map(line => line.textContent)
}

const workflow = { sponsorName: '甲', workflowTemplateName: '请假', createTime: '昨天' }
const report = { senderName: '甲', title: '演示', pbmCycle: '三月' }

it.each([
  ['approval', { ...workflow, actionType: 'pass', status: 3 }, '甲发起的【请假】'],
  ['approval', { ...workflow, actionType: 'rebut', status: 2 }, '甲发起的【请假】已驳回，请重新发起'],
  ['approval', { ...workflow, actionType: 'sponsorMsg', optName: '乙' }, '你发起的请假乙 已驳回 请你查看'],
  ['approval', { ...workflow, actionType: 'other' }, '发起时间：昨天'],
  ['comment', { ...workflow, actionType: 'plan' }, '发起时间：昨天'],
  ['result_report_remind', { msgType: 3 }, '发送时间：--'],
  ['work_order_sys_remind', { msgType: 1, type: 4 }, '工单系统提醒'],
  ['attendanceReminder', { adReminderType: '4', checkinType: '2', nickName: '乙' }, '缺卡提醒'],
  ['attendanceReminder', { adReminderType: 8 }, '系统自动提醒'],
  ['scheduleReminder', {}, '排班提醒！考勤组：-，-月待你排班！'],
  ['rulesAndregulations', { ...report, type: 1, status: 1 }, '甲发起的奖惩提报 【演示】 待你审核！'],
  ['rulesAndregulations', { ...report, type: '1' }, '复盘周期：三月'],
  ['rewards_punishment_remind', { remindType: '1', newsType: 6 }, '提醒类型：工单'],
])('%s with %j begins with "%s"', (kind, info, line) => {
  expect(textOf(kind, info)[0]).toBe(line)
})

it('speaks to whoever is meant', () => {
  useRootStore().setBase({ user: { userId: '7', userCode: 'CG-7' } } as never)
  const late = { adReminderType: 1, userIds: '5,7', nickNames: '甲、乙', lateArrivalTime: 9 }
  expect(textOf('attendanceReminder', late)[1]).toMatch('您今天迟到了9分钟')
  expect(textOf('attendanceReminder', { ...late, userIds: '5,77' })[1]).toMatch('甲、乙今天迟到了')

  const review = '请登录网页端进行审核！'
  const passed = { ...report, type: 2, status: 1 }
  expect(textOf('rulesAndregulations', passed, { to: 'CG-7' })).toContain(review)
  expect(textOf('rulesAndregulations', passed, { to: 'CG-5' })).not.toContain(review)
  expect(textOf('rulesAndregulations', passed)).not.toContain(review)
})
