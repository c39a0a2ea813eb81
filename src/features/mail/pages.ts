import type { PageRecord } from '@/app/navigation/pageTable'

const window = { enablePullDownRefresh: true }

export const pages: PageRecord[] = [
  { path: '/email_packages/Email/index', title: '邮箱', component: () => import('./HomePage.vue') },
  {
    path: '/email_packages/Email/inbox-list',
    title: '收件箱',
    window,
    component: () => import('./lists/InboxPage.vue'),
  },
  {
    path: '/email_packages/Email/outbox-list',
    title: '发件箱',
    window,
    component: () => import('./lists/OutboxPage.vue'),
  },
  {
    path: '/email_packages/Email/details',
    title: '邮件详情',
    component: () => import('./details/MailPage.vue'),
  },
  {
    path: '/email_packages/Email/send-email',
    title: '发送邮件',
    component: () => import('./compose/ComposePage.vue'),
  },
  {
    path: '/email_packages/Email/email-contacts',
    title: '联系人',
    component: () => import('./compose/ContactsPage.vue'),
  },
  {
    path: '/email_packages/Email/accounts',
    title: '邮箱账号',
    window,
    component: () => import('./accounts/AccountsPage.vue'),
  },
  {
    path: '/email_packages/Email/add-account',
    title: '邮箱账号',
    component: () => import('./accounts/AccountPage.vue'),
  },
]
