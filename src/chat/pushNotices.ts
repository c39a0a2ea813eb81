import type { PushNotice } from '@/api/records/push'
import { sysToast } from '@/app/toasts'
import { entryPage, replacePage } from '@/app/navigation/pageStack'
import { isForeground } from '@/platform/network'
import { allowNotices, clearNotices, onNoticeTap } from '@/platform/notifications'
import { registrationID, startPush, stopPush } from '@/platform/push'
import { isIOS } from '@/platform/system'
import { useChatStore } from '@/stores/chat'
import { useSignedIn } from '@/stores/signedIn'
import { openChat } from './openChat'
import { conversationOf, placeOf, showSystemNotice, parseExtras } from './systemNotices'

/** Opens the conversation of a notice after a while. One that can't be read leads to the tab page at once. */
export async function openNotice(extras: string, wait = 0) {
  const conversationID = conversationOf(extras)
  if (!conversationID) return replacePage(entryPage)
  await new Promise(resolve => setTimeout(resolve, wait))
  if (useChatStore().shownID !== conversationID) await openChat(conversationID)
}

/** Someone who reads the conversation, sees it come up in the list, or hears it ring, needs no notice of it. */
export function isAlreadyVisible({ extras }: PushNotice) {
  const { listShown, shownID } = useChatStore()
  const isCall = parseExtras(extras)?.isCall
  return isForeground() && (isCall || listShown || shownID === conversationOf(extras))
}

async function announce(notice: PushNotice) {
  if (isAlreadyVisible(notice) || (!isForeground() && (await showSystemNotice(notice)))) return
  const chat = useChatStore()
  const place = placeOf(notice)
  chat.notices = [...chat.notices.filter(former => placeOf(former) !== place), notice]
}

/** The system's notice is tapped outside the app, which needs a moment to come to the front. */
const wayToFront = 1000
let listening = false

/** Takes the notices of whoever is signed in now. */
export async function startNotices() {
  startPush(useSignedIn().token, announce)
  if (!listening) void onNoticeTap(extras => void openNotice(String(extras), wayToFront))
  listening = true
  if (!(await allowNotices()) && isIOS) void sysToast('您还没有打开通知权限', 'none', 3000)
}

/** The phone shows nothing more of the user who was signed in. */
export function stopNotices() {
  stopPush()
  void clearNotices()
}

export const keepRegistrationID = registrationID
