import { expect, it } from 'vitest'
import { textOfHtml } from '../src/app/formatting/textOfHtml'
import { openCompany } from './testing'

it.each([
  ['<p>一 &amp; 二</p><p>三</p>', '一 & 二\n三'],
  ['<style>p { color: red }</style><p>文</p><SCRIPT src="x">go()</SCRIPT>', '文'],
  ['文<style>p {', '文'],
])('reads %s as "%s"', (html, text) => expect(textOfHtml(html)).toBe(text))

/** A Wednesday. */
const now = new Date('2025-03-05T10:00').getTime()
const { as, services } = await openCompany({ now: () => now })

const titlesFor = async (userName: string, question: string) => {
  const finds = await services.search.find(question, services.people.byUserName(userName), [], {
    isStrict: true,
  })
  return finds.map(({ title }) => title)
}

it.each([
  ['linxm', '哪些审批待我处理？', ['备份服务器硬盘', '办理居住证']],
  ['hejs', '待我处理的采购申请', ['测试手机 3 台']],
  ['gaoyh', '待我审核的订单', ['两校区试用']],
  ['zhoumy', '有哪些事等我处理？', ['接口文档整理']],
  ['linxm', '我的请假批了吗', ['回老家', '孩子家长会']],
  ['linxm', '有没有没批的申请？', ['备份服务器硬盘', '办理居住证', '测试手机 3 台']],
  ['linxm', '采购申请批了吗', ['备份服务器硬盘', '测试手机 3 台']],
  ['linxm', '黄雅婷主持的会议', ['秋季展会筹备']],
  ['chenyn', '林总主持的会有哪些', ['启明医疗演示彩排', '2.1 版本复盘', '2.2 版本排期']],
  ['chenyn', '我参加的会', ['客户端周会', '启明医疗演示彩排', '2.1 版本复盘', '2.2 版本排期']],
  ['zhoumy', '我需要做什么', ['接口文档整理']],
  ['linxm', '昨天的会议纪要', ['2.1 版本复盘']],
  ['linxm', '7号有什么会？', ['秋季展会筹备']],
  ['linxm', '25号有什么会？', []],
  ['linxm', '还没开始的会议', ['2.2 版本排期', '秋季展会筹备']],
  ['linxm', '已完成的工单', ['消息接口压测报告', '更新应用商店的截图和介绍', '会话列表卡顿排查']],
  ['linxm', '已复核的工单', ['更新应用商店的截图和介绍', '会话列表卡顿排查']],
  ['linxm', '审核中的合同', ['两校区试用合同', '视频会议年度合同']],
  ['linxm', '审核失败的项目', ['客户端改用新框架']],
  ['linxm', '哪些项目逾期了？', ['官网改版']],
  ['gaoyh', '有逾期的吗？', ['填写部门应急联系人', '提交下季度部门预算']],
  ['gaoyh', '等我审的合同', ['两校区试用合同', '视频会议年度合同']],
  ['linxm', '明天到期的工单', []],
  ['liusy', '有哪些项目在进行？', ['官网改版', '上半年渠道收入']],
  ['chenyn', '我负责的项目', ['客户端性能优化', '客户端改用新框架']],
  // "任何工单" contains "何工", which can mean a colleague.
  ['linxm', '有任何工单待复核吗？', ['填写部门应急联系人', '准备周五的版本演示']],
  ['linxm', '吴俊杰逾期了几个工单', ['每日构建检查', '每日构建检查', '补齐登录流程的回归用例']],
  ['linxm', '压测报告的工单完成了吗？', ['消息接口压测报告']],
  ['linxm', '后天去哪家客户？', ['演示 2.2 版']],
  ['linxm', '陈总的客户', []],
  ['liusy', '我的客户', ['星海传媒', '云帆教育', '启明医疗']],
  ['linxm', '刘思远签的合同', ['两校区试用合同', '会议室改造合同']],
  ['linxm', '北辰制造的合同', ['设备维护合同']],
  ['linxm', '被驳回的订单', ['宴会厅投屏']],
  ['linxm', '待审核的订单', ['两校区试用']],
  ['gaoyh', '未付款的订单', ['大堂看板', '首批视频会议终端', '会议室改造二期']],
  ['linxm', '昨天的日报', ['客户端日报']],
  ['linxm', '上周的日报', []],
  ['zhoumy', '黄雅婷的周报写了什么', ['市场部周报']],
  ['linxm', '这个月谁请假了？', ['办理居住证']],
  ['linxm', '赵子轩周五在吗？', ['办理居住证']],
  ['linxm', '上周五谁出差了？', ['拜访启明医疗']],
  ['linxm', '林小满上周四在吗？', ['拜访启明医疗', '下班忘记打卡', '大堂看板']],
  ['linxm', '没达标的目标', ['清理历史缺陷']],
  ['linxm', '昨天收到的邮件', ['季度经营会材料', '接口文档确认']],
  ['linxm', '马文静的电话是多少？', ['马文静']],
  ['linxm', '客户端周会是几点', ['客户端周会']],
  ['linxm', '客户经理有哪几位？', ['郑可心', '刘思远']],
  ['linxm', '今天的会几点结束？', ['客户端周会', '启明医疗演示彩排']],
  ['linxm', '昨天的会议开得如何？', ['2.1 版本复盘']],
  ['linxm', '上个月我请了几天假？', ['回老家', '孩子家长会']],
  ['linxm', '赵子轩为什么请假？', ['办理居住证']],
  ['liusy', '本周有哪些项目？', ['上半年渠道收入']],
  ['liusy', '1月有哪些项目？', ['官网改版', '春季客户沙龙']],
  ['liusy', '明天有哪些工单？', ['启明医疗演示的测试账号和数据']],
  ['wujj', '我还有几个项目没完成？', ['办公室搬迁']],
  ['gaoyh', '应急联系人我填了吗？', ['填写部门应急联系人']],
  ['linxm', '会议平板价格', ['会议平板']],
  ['linxm', '告诉我启明医疗有哪些合同', ['会议室改造合同']],
  ['linxm', '会议室怎么预订？', ['会议室一览.csv', '会议室投影仪已修好，可以正常预订了']],
  ['linxm', '合同模板在哪里？', ['发来启明医疗的采购合同模板']],
  ['linxm', '为什么会掉线', []],
  ['linxm', '怎么和客户沟通？', ['给医院客户做演示的五个要点']],
])('finds for %s: %s', async (userName, question, titles) =>
  expect(await titlesFor(userName, question)).toEqual(titles),
)

it.each([
  ['黄雅婷主持的会议', 'gaoyh'],
  ['刘思远的客户', 'songjn'],
  ['刘思远的客户', 'lusq'],
])('finds nothing for "%s" that %s may not read', async (question, stranger) => {
  expect(await titlesFor('huangyt', question)).not.toEqual([])
  expect(await titlesFor(stranger, question)).toEqual([])
})

it('finds a customer and their contracts before records about others', async () => {
  const meeting = { meetingName: '仁和医疗合同讨论', stime: '2025-03-05 11:00:00' }
  await as('liusy').post('/office/meeting/addOrUpd', meeting)
  expect(await titlesFor('liusy', '启明医疗合同')).toMatchObject({ 0: '会议室改造合同' })
  expect(await titlesFor('liusy', '启明地址')).toMatchObject({ 0: '启明医疗' })
})
