import { h } from 'vue'
import { formatDate } from '@/app/dates'
import { $t } from '@/app/notices'
import { openPage } from '@/app/pageStack'
import RichText from '@/components/editor/RichText.vue'
import type { ChatExtension } from '../extensions'
import { noticeCard } from './notice'

interface Meeting {
  meetingId: string
  meetingName?: string
  createBy?: string
  stime?: string | number
}

const meetingCard = noticeCard<Meeting>(({ meetingId, meetingName, createBy, stime }) => ({
  headline: '会议预约',
  lines: [
    ['会议主题:', meetingName],
    ['主持人:', createBy],
    stime && ['会议开始时间:', formatDate(stime, 'MM月DD号 HH:mm')],
  ],
  tap: () => openPage('/subPackages/meeting/meetingDetails', { id: meetingId }),
}))

function openLink(link = '') {
  if (link.includes('http')) $t('当前链接地址配置的是PC网页端地址')
  else if (link) void openPage(link)
}

const periodicTaskCard = noticeCard<{ content?: string; linkUrl?: string }>(({ content, linkUrl }) => ({
  lines: [['内容：', h(RichText, { html: content })]],
  footer: '周期事务提醒',
  tap: linkUrl ? () => openLink(linkUrl) : undefined,
}))

/** Reminders of meetings and periodic tasks. */
export const chat: ChatExtension = {
  cards: {
    meeting_remind: { card: meetingCard, preview: '[会议提醒]' },
    periodic_task_reminded: { card: periodicTaskCard, isReduced: true, preview: '[周期事务提醒]' },
  },
}
