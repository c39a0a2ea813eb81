import { TYPES, type MessageElement } from '../../src/chat/client/types'
import { newId } from '../storage/records'
import type { Services } from '../services'

const staff = '晨光科技全员'
const clientTeam = '客户端小组'

/** `to` is a person or a group. */
type SampleMessage = [daysAgo: number, time: string, from: string, to: string, text: string]

const sampleMessages: SampleMessage[] = [
  [6, '09:02', 'zhoumy', staff, '各位早上好，这个群以后发公司通知，日常事情也可以在这里说'],
  [6, '09:05', 'mawj', staff, '收到。本月考勤周五截止，漏打卡的同事请及时提交补卡，请假也在“工作流”里申请'],
  [6, '09:06', 'huangyt', staff, '收到'],
  [6, '09:11', 'chenyn', staff, '收到，谢谢文静'],
  [5, '10:20', 'linxm', clientTeam, '2.2 版本的排期出来了，一诺负责会话列表，子轩负责消息输入'],
  [5, '10:24', 'zhaozx', clientTeam, '好的，语音消息也放在这一版吗？'],
  [5, '10:26', 'linxm', clientTeam, '放，周四之前先给测试一个包'],
  [5, '10:27', 'chenyn', clientTeam, '没问题，我今天先把列表的分批加载做完'],
  [5, '14:03', 'linxm', 'chenyn', '上次说的那个列表卡顿，找到原因了吗？'],
  [5, '14:10', 'chenyn', 'linxm', '找到了，一次渲染太多会话。改成先出 20 条，后面再补'],
  [5, '14:11', 'linxm', 'chenyn', '好，改完让俊杰在旧手机上再测一下'],
  [4, '09:30', 'wujj', 'chenyn', '旧手机测过了，滑动很流畅 👍'],
  [4, '09:32', 'chenyn', 'wujj', '太好了，辛苦！'],
  [4, '11:45', 'hejs', staff, '会议室投影仪已修好，可以正常预订了'],
  [3, '15:20', 'huangyt', 'linxm', '小满，启明医疗下周三想看演示，研发这边能来一位同事吗？'],
  [3, '15:31', 'linxm', 'huangyt', '可以，我带子轩一起去'],
  [3, '15:32', 'huangyt', 'linxm', '谢谢！下午两点，他们公司一楼集合'],
  [3, '16:40', 'sunrx', 'linxm', '消息接口的压测报告放到智库了，有空看一下'],
  [2, '10:08', 'linxm', 'zhaozx', '下周三下午跟我去启明医疗做演示，提前准备一下账号'],
  [2, '10:09', 'zhaozx', 'linxm', '好的，演示数据我明天整理好发你'],
  [2, '17:55', 'zhaozx', 'chenyn', '一诺，会话置顶的图标用哪一版？'],
  [2, '17:58', 'chenyn', 'zhaozx', '用设计稿里蓝色的那个，我发到群里了'],
  [1, '09:15', 'mawj', staff, '提醒：明天下午三点消防演练，听到广播后请走楼梯到楼下集合'],
  [1, '09:18', 'zhengkx', staff, '收到'],
  [1, '09:40', 'wujj', clientTeam, '新包已经测了一轮，提了 3 个问题，都不严重'],
  [1, '09:52', 'chenyn', clientTeam, '看到了，上午修完'],
  [1, '14:30', 'mawj', 'chenyn', '一诺，你上周三下午漏打卡，记得补一下'],
  [1, '14:33', 'chenyn', 'mawj', '马上提交，谢谢提醒'],
  [0, '08:40', 'linxm', clientTeam, '早，今天下班前发 2.2 的测试版，大家把手上的改动合一下'],
  [0, '08:43', 'zhaozx', clientTeam, '收到，我还差录音取消的动画，中午前合'],
  [0, '08:51', 'linxm', 'chenyn', '昨天的 3 个问题都改完了吗？'],
]

export function seedChat({ chat, people, now }: Services) {
  const code = (userName: string) => people.byUserName(userName).userCode
  const today = new Date(now()).setHours(0, 0, 0, 0)
  // Before nine, all messages are a day older. Otherwise today's would lie in the future.
  const extraDays = new Date(now()).getHours() < 9 ? 1 : 0
  const timestampOf = (daysAgo: number, time: string) => {
    const [hour, minute] = time.split(':').map(Number)
    return today - (daysAgo + extraDays) * 24 * 3600_000 + (hour * 60 + minute) * 60_000
  }

  const everyone = people.inCompany(people.byUserName('zhoumy').companyId).map(user => user.userCode)
  for (const user of ['linxm', 'chenyn', 'zhoumy'].map(code)) chat.friends.befriend(user, everyone)
  chat.friends.befriend(code('zhaozx'), ['wujj', 'sunrx', 'huangyt'].map(code))
  chat.friends.createGroup(code('chenyn'), '项目伙伴', ['linxm', 'zhaozx', 'wujj'].map(code))

  const groups = new Map<string, string>()
  const createGroup = (name: string, owner: string, members: string[]) => {
    const groupID = newId()
    const group = { groupID, name, type: TYPES.WORK_GROUP, memberIDs: members }
    chat.groups.create(code(owner), group, timestampOf(7, '17:00'))
    groups.set(name, groupID)
  }
  createGroup(staff, 'zhoumy', everyone)
  createGroup(clientTeam, 'linxm', ['chenyn', 'zhaozx', 'wujj'].map(code))

  for (const [daysAgo, time, from, to, text] of sampleMessages) {
    const groupID = groups.get(to)
    const element: MessageElement = { type: TYPES.TEXT, payload: { text } }
    const conversationType = groupID ? TYPES.GROUP : TYPES.C2C
    const message = { ID: newId(), from: code(from), to: groupID ?? code(to), conversationType, ...element }
    const row = chat.threads.append(message, { at: timestampOf(daysAgo, time) })
    chat.history.addMessage(row)
    // Only the last day's messages stay unread.
    if (daysAgo > 0)
      for (const { user, conversation } of chat.threads.members(row.thread))
        chat.threads.markRead(user, conversation)
  }

  const application = { to: code('chenyn'), remark: '', groupName: '', source: 'AddSource_Type_App' }
  chat.friends.apply(code('songjn'), {
    ...application,
    wording: '你好，我是海川商贸的宋佳宁，对接这次的采购',
  })
}
