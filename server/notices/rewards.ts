import type { SampleNotices } from '../modules/sample-notices'

export const notices: SampleNotices = ({ receiver, sender }) => {
  const report = {
    senderName: sender.nickName,
    title: '演示成功',
    pbmCycle: '2025年3月',
    remarks: '客户当场签约',
    receiverUserName: receiver.nickName,
    receiverDeptName: '客户端组',
  }
  return {
    rulesAndregulations: [
      { ...report, type: 1, status: 1 },
      { ...report, type: 1, status: 2 },
      { ...report, type: 1, status: 3 },
      { ...report, type: 2 },
      { ...report, type: 3, reason: '请补充证明' },
      { ...report, type: 4, dataType: 1, objectType: 1 },
      { ...report, type: 4, dataType: 2, objectType: 2 },
    ],
    rewards_punishment_remind: [1, 2, 3, 4, 5].map(newsType => ({
      info: '“清理旧图标”需要处理',
      remindType: newsType === 5 ? 2 : 1,
      newsType,
    })),
  }
}
