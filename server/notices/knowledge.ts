import type { Article } from '../knowledge/article'
import type { SampleNotices } from '../modules/sample-notices'

export const notices: SampleNotices = ({ sender }, recordOf) => {
  const [shared, waiting, rejected, lesson] = (
    [
      ['article', 2],
      ['article', 1],
      ['article', 5],
      ['class', 2],
    ] as const
  ).map(([kind, status]) =>
    recordOf<Article>(
      'article',
      article => article.kind === kind && article.status === status && article.scope === 1,
    ),
  )
  const { id, title = '', surfacePlot } = shared ?? {}
  const article = { id, title, senderName: sender.nickName }
  const review = (of = waiting) => ({ repositoryId: of?.id, title: encodeURIComponent(of?.title ?? '') })
  const statistic = { createNum: 8, actualCreateNum: 5, createTime: '2025-03-07 09:05:00' }
  return {
    articleShare: [
      { ...article, surfacePlot, typeName: shared?.typeName.replaceAll(',', '/') },
      { ...article, firstTypeLable: '研发', nextTypeLable: '客户端' },
      { ...article, firstTypeLable: '研发' },
    ],
    knowledgeBaseReview: [
      { ...review(), status: 1 },
      { ...review(shared), status: 2 },
      { ...review(rejected), status: 5 },
    ],
    must: [
      {
        msgType: 'UNIVERSITY_UPDATE',
        userName: sender.nickName,
        title: lesson?.title,
        universityId: lesson?.id,
      },
      { info: `请阅读《${title}》`, title, repositoryId: id },
    ],
    repository_sys_remind: [
      { msgType: 1, ...statistic },
      { msgType: 2, ...statistic },
    ],
  }
}
