import { noticeConversation, noticePlace, type NoticeExtras, type PushNotice } from '@/api/records/push'
import { clearNotices, showNotice } from '@/platform/notifications'
import { localGet, localSave } from '@/platform/storage'
import { useChatStore } from '@/stores/chat'

/** Storage key for the data of the shown system notifications: the system doesn't return it. */
const key = 'standingNotices'
const shownNotices = () => localGet<Record<string, NoticeExtras>>(key) ?? {}

/** Returns undefined if the notice is damaged. */
export function parseExtras(extras: string) {
  try {
    const parsed = JSON.parse(extras) as NoticeExtras | null
    return parsed?.conversationType && parsed.to && parsed.from ? parsed : undefined
  } catch {
    return undefined
  }
}

export function conversationOf(extras: string) {
  const parsed = parseExtras(extras)
  return parsed && noticeConversation(parsed)
}

export function placeOf({ extras, messageID }: PushNotice) {
  const parsed = parseExtras(extras)
  return parsed ? noticePlace(parsed) : messageID
}

export async function showSystemNotice(notice: PushNotice) {
  const { title, text, extras } = notice
  const parsed = parseExtras(extras)
  const place = placeOf(notice)
  const shown = await showNotice({ title, body: text, data: extras, place })
  if (shown && parsed) localSave(key, { ...shownNotices(), [place]: parsed })
  return shown
}

/** Removes outdated notices from the app and from the phone's notifications. */
export function removeNotices(isOver: (extras: NoticeExtras) => boolean) {
  const chat = useChatStore()
  for (const notice of chat.notices) {
    const parsed = parseExtras(notice.extras)
    if (parsed && isOver(parsed)) chat.removeNotice(notice)
  }
  const before = Object.entries(shownNotices())
  const rest = before.filter(([, extras]) => !isOver(extras))
  if (rest.length === before.length) return
  localSave(key, Object.fromEntries(rest))
  void clearNotices(before.flatMap(([place, extras]) => (isOver(extras) ? place : [])))
}
