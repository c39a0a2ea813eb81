import { noticeConversation, noticePlace, type NoticeExtras, type PushNotice } from '@/api/records/push'
import { clearNotices, showNotice } from '@/platform/notifications'
import { localGet, localSave } from '@/platform/storage'
import { useChatStore } from '@/stores/chat'

/** What the notices outside the app tell of, by their places. The system does not give it back. */
const key = 'standingNotices'
const standing = () => localGet<Record<string, NoticeExtras>>(key) ?? {}

/** What a notice tells of. Nothing when it can't be read. */
export function parseExtras(extras: string) {
  try {
    const about = JSON.parse(extras) as NoticeExtras | null
    return about?.conversationType && about.to && about.from ? about : undefined
  } catch {
    return undefined
  }
}

export function conversationOf(extras: string) {
  const about = parseExtras(extras)
  return about && noticeConversation(about)
}

export function placeOf({ extras, messageID }: PushNotice) {
  const about = parseExtras(extras)
  return about ? noticePlace(about) : messageID
}

/** Shows a notice outside the app. False when the user does not allow them. */
export async function showSystemNotice(notice: PushNotice) {
  const { title, text, extras } = notice
  const about = parseExtras(extras)
  const place = placeOf(notice)
  const shown = await showNotice({ title, body: text, data: extras, place })
  if (shown && about) localSave(key, { ...standing(), [place]: about })
  return shown
}

/** Takes away the notices of what is over, outside the app and in it. */
export function removeNotices(isOver: (about: NoticeExtras) => boolean) {
  const chat = useChatStore()
  for (const notice of chat.notices) {
    const about = parseExtras(notice.extras)
    if (about && isOver(about)) chat.removeNotice(notice)
  }
  const known = Object.entries(standing())
  const rest = known.filter(([, about]) => !isOver(about))
  if (rest.length === known.length) return
  localSave(key, Object.fromEntries(rest))
  void clearNotices(known.flatMap(([place, about]) => (isOver(about) ? place : [])))
}
