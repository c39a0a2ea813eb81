import type { PageRecord } from '@/app/navigation/pageTable'

const chatPage = (path: string, name: 'general' | 'group' | 'person' | 'groupOnly' | 'personOnly') => ({
  path: `/subPackages/TUI-Chat/${path}`,
  title: '',
  component: async () => ({ default: (await import('./chatPages')).chatPages[name] }),
})

export const pages: PageRecord[] = [
  chatPage('chat', 'general'),
  chatPage('newChat/chatGroup/newChatGroup', 'group'),
  chatPage('newChat/chatC2C/newChatC2C', 'person'),
  chatPage('newChat/chatGroup/index', 'groupOnly'),
  chatPage('newChat/chatC2C/index', 'personOnly'),
  {
    path: '/subPackages/TUI-Chat/chat-history/index',
    title: '聊天记录',
    window: { enablePullDownRefresh: true },
    component: () => import('./history/ChatHistoryPage.vue'),
  },
  {
    path: '/subPackages/TUI-Chat/forward-chat-history/index',
    title: '聊天记录',
    component: () => import('./forward/MergedHistoryPage.vue'),
  },
]
