import type { PageRecord } from '@/app/navigation/pageTable'

const window = { enablePullDownRefresh: true }

export const pages: PageRecord[] = [
  {
    path: '/subPackages/new-clockIn/index',
    title: '考勤打卡',
    window,
    component: () => import('./clock-in/ClockInPage.vue'),
  },
  {
    path: '/subPackages/new-clockIn/calendar/index',
    title: '考勤日历',
    window,
    component: () => import('./calendar/CalendarPage.vue'),
  },
  {
    path: '/subPackages/new-clockIn/statistics/index',
    title: '考勤统计',
    window,
    component: () => import('./statistics/StatisticsPage.vue'),
  },
  {
    path: '/subPackages/new-clockIn/ask/index',
    title: '打卡要求',
    component: () => import('./rule-page/RulesPage.vue'),
  },
  { path: '/subPackages/map/index', title: '地图', component: () => import('./map/MapPage.vue') },
  {
    path: '/subPackages/ClockIn/ClockIn',
    title: '考勤管理',
    window,
    component: () => import('./legacy/LegacyClockInPage.vue'),
  },
  {
    path: '/subPackages/ClockIn/ClockInStatistics',
    title: '考勤管理',
    component: () => import('./legacy/LegacyStatisticsPage.vue'),
  },
  { path: '/subPackages/ClockIn/views/InfoCard', component: () => import('./legacy/InfoCardPage.vue') },
]
