import type { SampleNotices } from '../modules/sample-notices'

export const notices: SampleNotices = ({ sender }) => {
  const article = { id: 'missing', title: '旧手机上的流畅滚动', senderName: sender.nickName }
  const review = { repositoryId: 'missing', title: encodeURIComponent('旧手机上的流畅滚动') }
  const statistic = { createNum: 8, actualCreateNum: 5, createTime: '2025-03-07 09:05:00' }
  return {
    articleShare: [
      { ...article, surfacePlot: '/oss/icon/avatar_21.png', typeName: '研发/客户端' },
      { ...article, firstTypeLable: '研发', nextTypeLable: '客户端' },
      { ...article, firstTypeLable: '研发' },
    ],
    knowledgeBaseReview: [
      { ...review, status: 1 },
      { ...review, status: 2 },
      { ...review, status: 5, title: '100%棉' },
    ],
    must: [
      {
        msgType: 'UNIVERSITY_UPDATE',
        userName: sender.nickName,
        title: '列表虚拟化',
        universityId: 'missing',
      },
      { info: '你有 3 篇必读文章未读', repositoryId: 'missing' },
    ],
    repository_sys_remind: [
      { msgType: 1, ...statistic },
      { msgType: 2, ...statistic },
    ],
  }
}
