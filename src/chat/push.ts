import type { NoticeExtras, PushNotice } from '@/api/records/push'
import { sysToast } from '@/app/notices'
import { entryPage, replacePage } from '@/app/pageStack'
import { isForeground } from '@/platform/network'
import { allowNotices, clearNotices, onNoticeTap, showNotice } from '@/platform/notifications'
import { registrationID, startPush, stopPush } from '@/platform/push'
import { isIOS } from '@/platform/system'
import { useChatStore } from '@/stores/chat'
import { useRootStore } from '@/stores/root'
import { TYPES } from './client/types'
import { openChat } from './openChat'

/** The conversation that a notice tells of: the group, or the one who wrote. Nothing when it can't be read. */
export function noticeConversation(extras: string) {
  try {
    const { conversationType, to, from } = JSON.parse(extras) as NoticeExtras
    const other = conversationType === TYPES.GROUP ? to : from
    return conversationType && other && conversationType + other
  } catch {
    return undefined
  }
}

/** Opens the conversation of a notice after a while. One that can't be read leads to the tab page at once. */
export async function openNotice(extras: string, wait = 0) {
  const conversationID = noticeConversation(extras)
  if (!conversationID) return replacePage(entryPage)
  await new Promise(resolve => setTimeout(resolve, wait))
  if (useChatStore().shownID !== conversationID) await openChat(conversationID)
}

/** Someone who reads the conversation, sees it come up in the list, or hears it ring, needs no notice of it. */
function isSeen({ extras }: PushNotice) {
  const { listShown, shownID } = useChatStore()
  const isCall = extras.includes('"isCall":true')
  return isForeground() && (isCall || listShown || shownID === noticeConversation(extras))
}

async function announce(notice: PushNotice) {
  if (isSeen(notice)) return
  const shown =
    !isForeground() && (await showNotice({ title: notice.title, body: notice.text, data: notice.extras }))
  if (!shown) useRootStore().setToastNotifier(notice)
}

/** The system's notice is tapped outside the app, which needs a moment to come to the front. */
const wayToFront = 1000
let listening = false

/** Takes the notices of whoever is signed in now. */
export async function JPushInit() {
  startPush(useRootStore().token, announce)
  if (!listening) void onNoticeTap(extras => void openNotice(String(extras), wayToFront))
  listening = true
  if (!(await allowNotices()) && isIOS) void sysToast('您还没有打开通知权限', 'none', 3000)
}

/** The phone shows nothing more of the user who was signed in. */
export function JPushDeleteAlias() {
  stopPush()
  void clearNotices()
}

export const JPushSetRegistrationID = () => useRootStore().setRegisterID(registrationID())
