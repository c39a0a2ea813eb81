import { h } from 'vue'
import { toast } from '@/app/toasts'
import { openPage } from '@/app/navigation/pageStack'
import RichText from '@/components/editor/RichText.vue'
import { noticeCard } from '@/features/chat/cards/noticeCard'
import type { ChatExtension } from '@/features/chat/extensions'

function openLink(link = '') {
  if (link.includes('http')) toast('当前链接地址配置的是PC网页端地址')
  else if (link) void openPage(link)
}

const periodicTaskCard = noticeCard<{ content?: string; linkUrl?: string }>(({ content, linkUrl }) => ({
  lines: [['内容：', h(RichText, { html: content, style: 'display: inline' })]],
  footer: '周期事务提醒',
  tap: linkUrl ? () => openLink(linkUrl) : undefined,
}))

export const chat: ChatExtension = {
  cards: { periodic_task_reminded: periodicTaskCard },
}
