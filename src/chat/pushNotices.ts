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

/** Opens a notice's conversation after `wait` ms. If the notice is damaged, opens the entry page at once. */
export async function openNotice(extras: string, wait = 0) {
  const conversationID = conversationOf(extras)
  if (!conversationID) return replacePage(entryPage)
  await new Promise(resolve => setTimeout(resolve, wait))
  if (useChatStore().shownID !== conversationID) await openChat(conversationID)
}

/** Whether the user already sees the message in the chat or the conversation list, or hears the call. */
export function isAlreadyVisible({ extras }: PushNotice) {
  const { listShown, shownID } = useChatStore()
  const isCall = parseExtras(extras)?.isCall
  return isForeground() && (isCall || listShown || shownID === conversationOf(extras))
}

async function showNotice(notice: PushNotice) {
  if (isAlreadyVisible(notice) || (!isForeground() && (await showSystemNotice(notice)))) return
  const chat = useChatStore()
  const place = placeOf(notice)
  chat.notices = [...chat.notices.filter(other => placeOf(other) !== place), notice]
}

/** How long the app needs to come to the foreground after a tap on a system notification, in ms. */
const foregroundDelay = 1000
let isListening = false

export async function startNotices() {
  startPush(useSignedIn().token, showNotice)
  if (!isListening) void onNoticeTap(extras => void openNotice(String(extras), foregroundDelay))
  isListening = true
  if (!(await allowNotices()) && isIOS) void sysToast('您还没有打开通知权限', 'none', 3000)
}

/** Also removes the shown system notifications. */
export function stopNotices() {
  stopPush()
  void clearNotices()
}

export const createRegistrationId = registrationID
