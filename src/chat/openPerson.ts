import { openPage } from '@/app/navigation/pageStack'

export const openPerson = (code: string) =>
  openPage('/friend_packages/friend-list/user-basic/index', { code })
