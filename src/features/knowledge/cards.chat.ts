import { dateOrDashes } from '@/app/formatting/dates'
import { openForAnswer, openPage } from '@/app/navigation/pageStack'
import { decodeSafely } from '@/app/formatting/values'
import { changeData } from '@/chat/changeData'
import type { ChatMessage } from '@/chat/client/types'
import { fileAddress } from '@/components/files/attachments'
import type { ChatExtension } from '@/features/chat/extensions'
import { accent, danger, link, noticeCard } from '@/features/chat/cards/noticeCard'

const articlePage = '/knowledge_packages/knowledge/details'
const classPage = '/subPackages/university/classroom/details'

interface Article {
  id: string
  /** Id of a university class, instead of `id`. */
  universityId?: string
  title?: string
  surfacePlot?: string
  typeName?: string
  firstTypeLable?: string
  nextTypeLable?: string
  senderName?: string
}

const articleCard = noticeCard<Article>(
  ({ id, universityId, title, surfacePlot, typeName, firstTypeLable, nextTypeLable, senderName }) => ({
    headline: title,
    picture: surfacePlot && fileAddress({ url: surfacePlot }),
    lines: [
      typeName ? ['类别：', typeName] : ['原类别：', firstTypeLable, nextTypeLable && ['/', nextTypeLable]],
      senderName && ['作者：', senderName],
    ],
    footer: '智库分享',
    tap: () => (universityId ? openPage(classPage, { id: universityId }) : openPage(articlePage, { id })),
  }),
)

interface Review {
  repositoryId: string
  title?: string
  /** 1: pending, 2: approved, 5: rejected. */
  status?: number
}

/** Opens the article for an audit. The card then shows the decision, even if it is another auditor's. */
async function audit({ repositoryId: id }: Review, message?: ChatMessage) {
  const status = await openForAnswer<2 | 5>(articlePage, { id, audit: 1 })
  if (status && message)
    void changeData(message, { status }).catch(error => console.error('review', message.ID, error))
}

const reviewCard = noticeCard<Review>((info, { message }) => ({
  headline: '待办提醒：',
  lines: [
    '智库管理审核待确认：',
    ['标题：', decodeSafely(info.title)],
    info.status !== 1 && ['审核状态：', info.status === 5 ? '已拒绝' : '已通过'],
  ],
  buttons: info.status === 1 ? [{ name: '查看详情', run: () => audit(info, message) }] : [],
  footer: '来自智库管理-审核',
}))

interface Must {
  msgType?: string
  userName?: string
  title?: string
  universityId?: string
  info?: string
  repositoryId?: string
}

const mustCard = noticeCard<Must>(({ msgType, userName, title, universityId, info, repositoryId }) => ({
  lines: [
    msgType === 'UNIVERSITY_UPDATE'
      ? [
          `您关注的Morva专家-${userName ?? ''} 有新的内容更新: `,
          link(title, () => openPage(classPage, { id: universityId })),
        ]
      : ['提示：', info],
  ],
  footer: '系统自动提醒',
  tapFooter: repositoryId ? () => openPage(articlePage, { id: repositoryId }) : undefined,
}))

interface Statistic {
  msgType?: number
  createNum?: number
  actualCreateNum?: number
  createTime?: string
}

const statisticCard = noticeCard<Statistic>(({ msgType, createNum, actualCreateNum, createTime }) => ({
  headline: { 1: [accent('智库'), ' 系统提醒 '], 2: '智库 报表统计' }[msgType ?? 0],
  lines: [
    msgType === 1 && [
      '智库，计划创建智库数量为',
      accent(createNum),
      '，实际完成创建智库为',
      danger(actualCreateNum),
      '。',
    ],
    msgType === 2 && '智库统计详情，请点击查看更多',
    ['发送时间：', dateOrDashes(createTime, true)],
  ],
  footer: '智库系统提醒',
}))

export const chat: ChatExtension = {
  cards: {
    articleShare: articleCard,
    knowledgeBaseReview: reviewCard,
    must: mustCard,
    repository_sys_remind: statisticCard,
  },
}
