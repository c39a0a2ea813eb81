import type { PageRecord } from '@/app/navigation/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/subPackages/meeting/index',
    title: '会议',
    component: () => import('./list/MeetingsPage.vue'),
    window: { enablePullDownRefresh: true },
  },
  {
    path: '/subPackages/meeting/myMeeting',
    title: '会议列表',
    component: () => import('./list/MyMeetingPage.vue'),
  },
  {
    path: '/subPackages/meeting/create',
    title: '创建会议',
    component: () => import('./CreatePage.vue'),
  },
  {
    path: '/subPackages/meeting/quickMeeting',
    title: '详情',
    component: () => import('./recording/QuickMeetingPage.vue'),
  },
  {
    path: '/subPackages/meeting/meetingStart',
    title: '详情',
    component: () => import('./recording/MeetingStartPage.vue'),
  },
  {
    path: '/subPackages/meeting/meetingDetails',
    title: '详情',
    component: () => import('./details/MeetingDetailsPage.vue'),
  },
]
