// @vitest-environment jsdom
import { createApp, h } from 'vue'
import { expect, it, vi } from 'vitest'
import * as pages from '@/app/navigation/pageStack'
import * as links from '@/platform/links'
import { useSignedIn } from '@/stores/signedIn'
import { cards } from '../extensions'
import { noticeNames, placeName } from '@/chat/noticeKinds'
import { openMap } from './maps'
import { shortenFileName } from './fileNames'

const device = vi.hoisted(() => ({ onPhone: false }))
vi.mock('@/platform/system', async actual => ({
  ...(await actual<object>()),
  get onPhone() {
    return device.onPhone
  },
}))

function cardOf(kind: string, info: object, message?: object) {
  const place = document.createElement('div')
  createApp(() => h(cards[kind]!, { info, message })).mount(place)
  return place
}

const textOf = (kind: string, info: object, message?: object) =>
  [...cardOf(kind, info, message).querySelectorAll('section > *')].map(line => line.textContent)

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
  ['orderAudit', { remark: '', createBy: '%E7%94%B2' }, '【甲】CRM订单待你审核 点击查看'],
  ['contractAudit', { remark: '100%棉' }, '【100%棉】CRM合同待你审核 点击查看'],
  ['contractAudit', { title: '年度', status: 2 }, '【年度】合同已通过，待你查看！ 合同审核提醒'],
  ['customerConfirm', { customerName: '乙', type: 4 }, '创建了【乙】待你确认信息！ 信息确认'],
  ['bill', { type: 'wait', billName: '三月', auditStatus: '2' }, '发起的账单 【三月】 待你审核 账单审核'],
  [
    'orderReview',
    { showType: 3, shippingMethod: 9 },
    '订单已发货，待收货 订单名称： 订单编号： 发货方式： 待收货提醒',
  ],
  ['orderReview', { showType: 9 }, ' '],
  ['articleShare', { title: '滚动', firstTypeLable: '研发' }, '滚动 原类别：研发 智库分享'],
  ['knowledgeBaseReview', { title: '100%棉', status: 3 }, /标题：100%棉 审核状态：已通过/],
  ['expressShare', { state: 14 }, /^公司： \(拒签\) /],
  ['faq', { picture: 'a.png,b.pdf', video: 'c.mp4' }, /png\.png.*pdf\.pdf.*mp4\.mp4/],
  ['planTips', { title: '上线' }, /上线 复核已通过，请你查看！/],
  ['pbmApprove', { operationType: 3, status: 3 }, /绩效单已评分，请你审核评分！ 驳回原因：/],
  ['pbmReviewConfirm', { status: 1, oldReplayTime: '一', replayTime: '二' }, /已取消！ 复盘时间：二/],
  [
    'targetPlanReport',
    { amountUnit: 6, dailySales: 12, schedulePerUnit: '0%' },
    /当日进度：12 PCS.*一定加倍/,
  ],
  [
    'targetPlanReport',
    { amountUnit: 7, dailySales: 12, schedulePerUnit: '0.1%' },
    /当日销售业绩： .*能够超标/,
  ],
])('a "%s" card with %j shows "%s"', (kind, info, text) => {
  const lines = textOf(kind, info)
  if (typeof text === 'string') expect([lines[0], lines.join(' ')]).toContain(text)
  else expect(lines.join(' ')).toMatch(text)
})

const mb = 1024 * 1024
it.each([
  [{ fileType: 'DOCX' }, ['预览', '在线编辑', '下载']],
  [{ fileType: 'docx', fileSize: 45 * mb }, ['查看', '下载']],
  [{ fileType: 'zip' }, ['查看', '下载']],
  [{ fileType: 'polder' }, ['查看']],
  [{ fileType: 'docx', filePath: '' }, []],
])('a file with %j has the buttons %j', (info, actions) => {
  const buttons = cardOf('yunPan', { filePath: '/files/1', ...info }).querySelectorAll('button')
  expect([...buttons].map(button => button.textContent)).toEqual(actions)
})

it('shortens long names in the middle', () => {
  expect(shortenFileName('一'.repeat(30))).toBe('一'.repeat(30))
  expect(shortenFileName(`${'一'.repeat(26)}.docx`)).toBe(`${'一'.repeat(10)}···${'一'.repeat(3)}.docx`)
})

it('adapts the texts and buttons of cards to the reader', () => {
  useSignedIn().setBase({ user: { userId: '7', userCode: 'CG-7' } } as never)
  const late = { adReminderType: 1, userIds: '5,7', nickNames: '甲、乙', lateArrivalTime: 9 }
  expect(textOf('attendanceReminder', late)[1]).toMatch('您今天迟到了9分钟')
  expect(textOf('attendanceReminder', { ...late, userIds: '5,77' })[1]).toMatch('甲、乙今天迟到了')

  const review = '请登录网页端进行审核！'
  const passed = { ...report, type: 2, status: 1 }
  expect(textOf('rulesAndregulations', passed, { to: 'CG-7' })).toContain(review)
  expect(textOf('rulesAndregulations', passed, { to: 'CG-5' })).not.toContain(review)
  expect(textOf('rulesAndregulations', passed)).not.toContain(review)

  const visit = { createId: '5', peerPeopleId: '7' }
  const answers = (from: string) =>
    cardOf('customVisit', visit, { conversationType: 'C2C', from }).querySelectorAll('button').length
  // Only an invitation from the inviter has the two buttons, not a forwarded one.
  expect([answers('CG-5'), answers('CG-6')]).toEqual([2, 0])
})

it('opens places in the map app, and in browsers on a page', async () => {
  const open = vi.spyOn(links, 'openLink').mockResolvedValue(true)
  const openPage = vi.spyOn(pages, 'openPage').mockResolvedValue(true)
  const place = 'amap://viewMap?poiname=iOS 大厦 ios&lat=1&lon=2'
  await openMap(`ios${place}`)
  expect(openPage.mock.calls).toEqual([['/subPackages/map/index', { longitude: '2', latitude: '1' }]])
  device.onPhone = true
  await openMap(`ios${place}`)
  await openMap('https://example.com/?androidamap:1')
  expect(open.mock.calls).toEqual([[`android${place}`]])
  expect(placeName(place)).toBe('iOS 大厦 ios')
})

it('has a card for each kind of notice, with four exceptions', () => {
  const kindsWithoutCard = ['call', 'group_create', 'sentChatHistory', 'agencyJob']
  expect(
    noticeNames.filter(name => !cards[name] && !kindsWithoutCard.includes(name)),
    'Their `noticeCard` belongs in a `cards.chat.ts` of their domain',
  ).toEqual([])
})
