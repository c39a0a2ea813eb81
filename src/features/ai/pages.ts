import type { PageRecord } from '@/app/navigation/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/subPackages/TUI-Chat/ai-chat-converastion/index',
    title: 'AI聊天室',
    component: () => import('./AiChatPage.vue'),
  },
  {
    path: '/subPackages/TUI-Chat/newChat/components/aiSum/index',
    title: 'Ai总结',
    component: () => import('./AiSummaryPage.vue'),
  },
  {
    path: '/subPackages/AiHeplerList/AiHeplerList',
    title: 'Ai助手',
    component: () => import('./AssistantListPage.vue'),
  },
  {
    path: '/subPackages/AiStore/AiStore',
    title: 'Ai商城',
    window: { enablePullDownRefresh: true },
    component: () => import('./AiStorePage.vue'),
  },
]
