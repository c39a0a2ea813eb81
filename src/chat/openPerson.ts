import { openPage } from '@/app/navigation/pageStack'

/** Opens the card of the person behind a chat account. */
export const openPerson = (code: string) =>
  openPage('/friend_packages/friend-list/user-basic/index', { code })
