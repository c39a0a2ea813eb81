import { openPage } from '@/app/navigation/pageStack'

export const openDay = (date: string) =>
  openPage('/subPackages/new-clockIn/calendar/index', { month: date.slice(0, 7), day: date.slice(8) })
